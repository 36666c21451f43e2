#include <fcntl.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <map>
#include <mutex>

#include "failures.h"
#include "modules.h"
#include "user.h"
#include "winsock.h"

// The functions of winsock.h.
namespace win {

namespace {

static_assert(sizeof(SOCKADDR_IN) == sizeof(sockaddr_in) && sizeof(SOCKADDR_IN6) == sizeof(sockaddr_in6));

struct Watch {
    HWND window;
    UINT message;
    int wanted;
    int told = 0;  // and not to be told again for now
};
std::mutex watchLock;
std::map<SOCKET, Watch> watches;
thread_local int lastError = 0;

int Descriptor(SOCKET socket) { return static_cast<int>(socket); }

int ErrorOf(int systemError) {
    static const std::map<int, int> errors = {
        {EAGAIN, WSAEWOULDBLOCK}, {EBADF, WSAENOTSOCK},        {ENOTSOCK, WSAENOTSOCK},         {EINVAL, WSAEINVAL},
        {EPIPE, WSAECONNRESET},   {ECONNRESET, WSAECONNRESET}, {ECONNREFUSED, WSAECONNREFUSED}, {EFAULT, WSAEFAULT},
    };
    const auto found = errors.find(systemError);
    return found == errors.end() ? WSAENETDOWN : found->second;
}

int Fail(int systemError) {
    lastError = ErrorOf(systemError);
    return SOCKET_ERROR;
}

void TellAgain(SOCKET socket, int event) {
    const std::lock_guard guard(watchLock);
    if (const auto found = watches.find(socket); found != watches.end()) found->second.told &= ~event;
}

int Option(SOCKET socket, int name) {
    int value = 0;
    socklen_t size = sizeof value;
    getsockopt(Descriptor(socket), SOL_SOCKET, name, &value, &size);
    return value;
}

void PostEventsOf(SOCKET socket, Watch& watch) {
    pollfd state = {Descriptor(socket), POLLIN | POLLOUT | POLLRDHUP, 0};
    if (poll(&state, 1, 0) <= 0) return;
    const int error = state.revents & POLLERR ? ErrorOf(Option(socket, SO_ERROR)) : 0;
    const auto tell = [&](int event, int errorCode = 0) {
        if (!(watch.wanted & ~watch.told & event)) return;
        watch.told |= event;
        PostMessageW(watch.window, watch.message, socket, MAKELPARAM(event, errorCode));
    };
    if (Option(socket, SO_ACCEPTCONN)) return tell(FD_ACCEPT);
    if (state.revents & POLLOUT) tell(FD_CONNECT, error);
    if (char byte; ::recv(state.fd, &byte, 1, MSG_PEEK) > 0) tell(FD_READ);
    if (state.revents & (POLLRDHUP | POLLHUP)) tell(FD_CLOSE, error);
    if (state.revents & POLLOUT && !(state.revents & POLLHUP)) tell(FD_WRITE);
}

}  // namespace

int WSAGetLastError() { return lastError; }

int WSACleanup() {
    const std::lock_guard guard(watchLock);
    watches.clear();
    return 0;
}

int WSAAsyncSelect(SOCKET socket, HWND window, UINT message, int events) {
    if (MustFail("WSAAsyncSelect")) return Fail(EINVAL);
    if (fcntl(Descriptor(socket), F_SETFL, O_NONBLOCK) != 0) return Fail(errno);
    const std::lock_guard guard(watchLock);
    watches.insert_or_assign(socket, Watch{window, message, events});
    return 0;
}

SOCKET accept(SOCKET listener, void* address, int* addressSize) {
    auto size = static_cast<socklen_t>(*addressSize);
    const int accepted = accept4(Descriptor(listener), static_cast<sockaddr*>(address), &size, SOCK_CLOEXEC);
    if (accepted < 0) Fail(errno);
    // After any other failure the connection still waits, and would be told of without end.
    if (accepted >= 0 || lastError == WSAEWOULDBLOCK) TellAgain(listener, FD_ACCEPT);
    *addressSize = static_cast<int>(size);
    return accepted < 0 ? INVALID_SOCKET : static_cast<SOCKET>(accepted);
}

int recv(SOCKET socket, void* bytes, int size, int) {
    TellAgain(socket, FD_READ);
    const ssize_t received = ::recv(Descriptor(socket), bytes, static_cast<size_t>(size), 0);
    return received < 0 ? Fail(errno) : static_cast<int>(received);
}

int send(SOCKET socket, const void* bytes, int size, int) {
    const ssize_t sent = ::send(Descriptor(socket), bytes, static_cast<size_t>(size), MSG_NOSIGNAL);
    if (sent >= 0) return static_cast<int>(sent);
    Fail(errno);
    if (lastError == WSAEWOULDBLOCK) TellAgain(socket, FD_WRITE);
    return SOCKET_ERROR;
}

int closesocket(SOCKET socket) {
    const std::lock_guard guard(watchLock);
    watches.erase(socket);
    return close(Descriptor(socket)) == 0 ? 0 : Fail(errno);
}

void PostSocketEvents() {
    const std::lock_guard guard(watchLock);
    for (auto& [socket, watch] : watches) PostEventsOf(socket, watch);
}

static const Export exports[] = {
    {"WSAAsyncSelect", WSAAsyncSelect},
    {"WSACleanup", WSACleanup},
    {"WSAGetLastError", WSAGetLastError},
    {"accept", accept},
    {"closesocket", closesocket},
    {"recv", recv},
    {"send", send},
};
extern const ExportTable socketExports{"ws2_32.dll", exports};

}  // namespace win
