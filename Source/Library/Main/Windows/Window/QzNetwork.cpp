/*
 * Runs the library's sockets on window messages. Winsock reports each event to the network's
 * window, and OnSocketEvent finds the connection by its socket and reads, writes, accepts or notes
 * the change. ProcessNetworkMessages drives this: it gives the connections a new turn and then
 * hands out the waiting messages. The message pump calls it regularly, and the calls that send,
 * receive or accept run it before their own work. The connections are handle records, guarded by
 * the lock of their handle type.
 */
#include "QzNetwork.h"

#include <algorithm>
#include <utility>

#include "QzLog.h"

namespace qz {

NetworkState network;

namespace {

// The same thread takes this lock again further in, as when Transfer calls ProcessNetworkMessages
// and that leads to OnSocketEvent, so it has to allow nested locking.
LibCriticalSection& NetworkLock() { return handleTypes[static_cast<int>(HandleType::Network)].lock; }

NetworkHandle* FindBySocket(win::SOCKET socket) {
    NetworkHandle* found = nullptr;
    ForEachHandle<NetworkHandle>([&](NetworkHandle& each) {
        if (each.socket == socket) found = &each;
    });
    return found;
}

// A failed connection is over whatever its other settings are, but a record that isn't valid yet
// never is.
bool IsOver(const NetworkHandle& connection) {
    const bool lost = connection.releasesItself && connection.expectsConnection && !connection.connected;
    return connection.valid && (connection.failed || lost);
}

// A socket tells of more only after a read, so a connection that used up its turn goes on without being told.
void BeginTurn(NetworkHandle& connection) {
    // The old count is looked at while the new one is stored: a connection with 0 reads left is
    // filled up and read at once, one with 3 left is only filled up.
    const bool wasCutShort = std::exchange(connection.readsLeft, readsPerTurn) == 0;
    if (wasCutShort && !connection.failed && !connection.deleting) ReceiveMessages(connection);
}

void DispatchWindowMessages() {
    win::MSG message;
    // Asks for the messages of the network's window alone, so that input and other messages of the
    // main window stay in the queue for the pump.
    while (WinPeekMessage(&message, network.window, 0, 0, win::PM_REMOVE)) {
        WinApi().TranslateMessage(&message);
        WinDispatchMessage(&message);
    }
}

// The messages are handled before the work and never within it, so no socket's event finds another one's half done.
int Transfer(int handle, int (*work)(NetworkHandle&)) {
    if (!network.started) return -1;
    const LibLockGuard guard(NetworkLock());
    // False keeps lost connections in place, so the handle that the caller is about to use isn't
    // released under it. The record is looked up only afterwards, because the events handled here
    // may change it.
    ProcessNetworkMessages(false);
    NetworkHandle* connection = FindHandleRecord<NetworkHandle>(handle);
    return connection && !connection->deleting ? work(*connection) : -1;
}

// The two kinds of address differ in size, so accept gets a structure that fits the listener's
// kind. An IPv4 address fills the first four bytes of the stored address, an IPv6 one sixteen.
bool TakeConnection(const NetworkHandle& listener, NetworkHandle& connection) {
    const auto accept = [&](auto& peer) {
        int size = sizeof peer;
        connection.socket = WinApi().accept(listener.socket, &peer, &size);
    };
    if (listener.isIpv6) {
        win::SOCKADDR_IN6 peer;
        accept(peer);
        std::ranges::copy(peer.sin6_addr, connection.address.begin());
        connection.port = peer.sin6_port;
    } else {
        win::SOCKADDR_IN peer;
        accept(peer);
        std::ranges::copy(peer.sin_addr, connection.address.begin());
        connection.port = peer.sin_port;
    }
    return connection.socket != win::INVALID_SOCKET;
}

int AcceptConnection() {
    const NetworkHandle* listener = FindHandleRecord<NetworkHandle>(network.listener);
    if (!network.started || !listener || !listener->valid) return -1;
    const int handle = NewHandle(HandleType::Network);
    if (handle < 0) return AddErrorLogTextUtf16(u"accept 用のハンドル作成に失敗しました \n");
    NetworkHandle& connection = *FindHandleRecord<NetworkHandle>(handle);
    connection.valid = true;
    connection.isIpv6 = listener->isIpv6;
    // Both settings are taken over at this moment, so changing them later doesn't affect a
    // connection that is already accepted.
    connection.framed = !network.noFraming;
    connection.releasesItself = !network.noAutomaticRelease;

    constexpr int events = win::FD_READ | win::FD_WRITE | win::FD_CLOSE;
    if (!TakeConnection(*listener, connection)) {
        LogNetworkError(u"acceptに失敗しました");
    } else if (WinApi().WSAAsyncSelect(connection.socket, network.window, socketMessage, events) != 0) {
        LogNetworkError(u"WSAAsyncSelectのエラー in AcceptNetWork");
    } else {
        return 1;
    }
    // Both failures end here. The record's destructor closes the socket if accept gave one, and
    // skips it otherwise.
    ReleaseHandle(handle);
    return -1;
}

// Waits without a time limit until the worker says that it has ended, and only then closes its
// handle.
void StopWorker() {
    if (!network.worker) return;
    network.workerMustEnd = true;
    while (!network.workerEnded) WinApi().Sleep(1);
    WinApi().CloseHandle(network.worker);
}

}  // namespace

NetworkHandle::~NetworkHandle() {
    if (socket != win::INVALID_SOCKET) WinApi().closesocket(socket);
}

win::LRESULT OnSocketEvent(win::HWND, win::UINT, win::WPARAM socket, win::LPARAM report) {
    const LibLockGuard guard(NetworkLock());
    NetworkHandle* connection = FindBySocket(socket);
    if (!connection) return AddLogTextUtf16(u"通信エラー No.1\n");
    // Winsock packs the event into the low half of the report and the error code into the high
    // half.
    const int event = win::LOWORD(report), error = win::HIWORD(report);
    if (connection->deleting) {
        // A connection that is being deleted does no more work here; it only notes that a read or
        // a write is waiting.
        connection->readWaits |= event == win::FD_READ;
        connection->writeWaits |= event == win::FD_WRITE;
        return 1;
    }
    switch (event) {
        case win::FD_READ:
            ReceiveMessages(*connection);
            break;
        case win::FD_WRITE:
            SendMessages(*connection);
            break;
        case win::FD_ACCEPT:
            return AcceptConnection();
        case win::FD_CONNECT:
            if (error) break;
            connection->connected = true;
            connection->connecting = false;
            break;
        case win::FD_CLOSE:
            connection->connected = connection->expectsConnection = false;
            break;
    }
    return 1;
}

int ProcessNetworkMessages(bool releaseLost) {
    if (!network.started || !network.window) return 0;
    const LibLockGuard guard(NetworkLock());
    if (releaseLost) {
        // Runs before the turns begin, so that connections released here aren't read once more.
        ReleaseHandlesOfType(HandleType::Network,
                             [](HandleHeader& each) { return !IsOver(static_cast<NetworkHandle&>(each)); });
    }
    ForEachHandle<NetworkHandle>(BeginTurn);
    DispatchWindowMessages();
    return 0;
}

int RecvSocket(int handle) { return Transfer(handle, ReceiveMessages); }

int SendSocket(int handle) { return Transfer(handle, SendMessages); }

int AcceptNetWork() {
    const LibLockGuard guard(NetworkLock());
    ProcessNetworkMessages(false);
    return AcceptConnection();
}

int ShutdownNetwork() {
    if (!network.started) return 0;
    LogNetworkError(u"ネットワーク関連の終了処理を行います \n");
    // The worker has to end first, so that it no longer runs while the handles and the shared
    // state are taken away.
    StopWorker();
    UnregisterHandleType(HandleType::Network);
    if (network.window) {
        WinPostMessage(network.window, win::WM_CLOSE, 0, 0);
        // The posted WM_CLOSE takes effect only when it is handed out, so that is done here unless
        // the settings rule it out.
        if (!network.closesWithoutLoop) DispatchWindowMessages();
    }
    // Destroying and building the state in place puts every member back to its initial value,
    // ready for another start. The window's messages are handed out before this, since that needs
    // the window's handle.
    std::destroy_at(&network);
    std::construct_at(&network);
    WinApi().WSACleanup();
    LogNetworkError(u"ネットワーク関連の終了処理は完了しました\n");
    return 0;
}

// Also writes plain notices, such as those of the shutdown, and adds Winsock's last error code to
// each. A text of 600 units is cut to 511. It goes on as an argument and not as a format, so
// percent signs in it aren't read a second time.
int LogNetworkError(const char16_t* format, ...) {
    constexpr size_t longestText = 511;
    va_list arguments;
    va_start(arguments, format);
    const std::u16string text = WCharVformat(format, arguments).substr(0, longestText);
    va_end(arguments);
    return AddErrorLogFormatUtf16(u"ネットワークログ。%s[%d]", text.c_str(), WinApi().WSAGetLastError());
}

}  // namespace qz
