#pragma once

#include "types.h"

// TCP sockets that tell a window what happens to them. A SOCKET is a descriptor of the system under this layer.
namespace win {

using SOCKET = uintptr_t;
inline constexpr SOCKET INVALID_SOCKET = ~SOCKET{0};
inline constexpr int SOCKET_ERROR = -1;

inline constexpr int WSAEFAULT = 10014, WSAEINVAL = 10022, WSAEWOULDBLOCK = 10035, WSAENOTSOCK = 10038,
                     WSAENETDOWN = 10050, WSAECONNRESET = 10054, WSAECONNREFUSED = 10061;
int WSAGetLastError();  // of the calling thread
int WSACleanup();       // no socket posts any more events

// The message has the socket in wParam, and in lParam the event and above it an error. FD_READ comes again after the
// next recv, FD_ACCEPT after the next accept, FD_WRITE after a send that would have had to wait; the others come once.
// From this call on the socket is non-blocking.
inline constexpr int FD_READ = 1, FD_WRITE = 2, FD_ACCEPT = 8, FD_CONNECT = 16, FD_CLOSE = 32;
int WSAAsyncSelect(SOCKET socket, HWND window, UINT message, int events);

// Ports and addresses have their most significant byte first.
struct SOCKADDR_IN {
    WORD sin_family = 0, sin_port = 0;
    BYTE sin_addr[4] = {}, sin_zero[8] = {};
};
struct SOCKADDR_IN6 {
    WORD sin6_family = 0, sin6_port = 0;
    DWORD sin6_flowinfo = 0;
    BYTE sin6_addr[16] = {};
    DWORD sin6_scope_id = 0;
};

SOCKET accept(SOCKET listener, void* address, int* addressSize);
int recv(SOCKET socket, void* bytes, int size, int flags);        // the bytes, 0 once the peer has closed
int send(SOCKET socket, const void* bytes, int size, int flags);  // the bytes that went out
int closesocket(SOCKET socket);

void PostSocketEvents();  // for the message queue of this layer

}  // namespace win
