#pragma once

#include <array>
#include <atomic>

#include "QzChar.h"
#include "QzHandle.h"
#include "QzRingBuffer.h"
#include "QzWinAPI.h"

// TCP connections under handles, whose sockets report to a hidden window. On the wire a message is its length in 4
// bytes, little-endian, and then that many bytes. Whoever starts the module registers the handle type and fills
// `network`; until then nothing here calls the system.
namespace qz {

inline constexpr win::UINT socketMessage = 0x505;
inline constexpr int longestNetworkMessage = 64 << 20;

// A connection is read this often between two looks at the messages, so that no peer can keep the program busy.
inline constexpr int readsPerTurn = 1024;

// The 4 bytes before a message, on their way out or in.
struct LengthPrefix {
    std::array<uint8_t, 4> bytes{};
    int left = 0;  // how many have yet to be sent or received
};

struct NetworkHandle : HandleHeader {
    static constexpr HandleType type = HandleType::Network;
    ~NetworkHandle();  // closes the socket

    win::SOCKET socket = win::INVALID_SOCKET;
    bool valid = false;
    bool failed = false;
    bool deleting = false;
    bool readWaits = false, writeWaits = false;  // events that came while it was being deleted

    bool isIpv6 = false;
    std::array<uint8_t, 16> address{};  // of the peer; IPv4 has the first 4
    uint16_t port = 0;                  // as the socket's address has it

    bool connecting = false, connected = false;
    bool expectsConnection = false;  // if set, not being connected counts as lost
    bool releasesItself = false;     // once it is lost
    bool framed = false;             // else its bytes are left to its owner

    RingBuffer received;
    LengthPrefix incomingLength;
    int incomingSize = 0, incomingLeft = 0;  // of the message that is arriving
    int64_t completeBytes = 0;               // in the messages that have arrived whole
    int readsLeft = readsPerTurn;

    RingBuffer queued;
    LengthPrefix outgoingLength;
    int outgoingLeft = 0;
};

struct NetworkState {
    bool started = false;
    win::HWND window = nullptr;  // its procedure hands `socketMessage` to OnSocketEvent
    int listener = -1;
    bool noFraming = false, noAutomaticRelease = false;  // for the connections to come
    bool closesWithoutLoop = false;                      // the end leaves the window's last messages to the pump

    win::HANDLE worker = nullptr;
    std::atomic<bool> workerMustEnd = false, workerEnded = false;
};
extern NetworkState network;  // once it is filled, written by QzNetwork.cpp

// 0 when no handle has the socket, else 1 or what AcceptNetWork gives.
win::LRESULT OnSocketEvent(win::HWND window, win::UINT message, win::WPARAM socket, win::LPARAM event);

// Begins a new turn for every connection and handles the sockets' events. `releaseLost`: handles that have failed or
// are lost go first. 0.
int ProcessNetworkMessages(bool releaseLost);

// Take what has arrived, and send what is queued, as far as that needs no waiting and the turn lasts. 0, or -1 for an
// invalid or failed handle. A message length out of range marks the handle as failed.
int RecvSocket(int handle);
int SendSocket(int handle);

int AcceptNetWork();    // 1 when a waiting connection of the listener got a new handle, else -1
int ShutdownNetwork();  // 0

int LogNetworkError(const char16_t* format, ...);  // with the system's last error; -1
RingBuffer& NormalizeRingBufferPositions(RingBuffer& ring);

// For the module's own files: RecvSocket and SendSocket without a look at the window's messages.
int ReceiveMessages(NetworkHandle& connection);
int SendMessages(NetworkHandle& connection);

}  // namespace qz
