#include <algorithm>

#include "QzByteReader.h"
#include "QzLog.h"
#include "QzNetwork.h"

// Messages between the ring buffers of a connection and its socket.
namespace qz {

namespace {

bool IsUsable(const NetworkHandle& connection, const char16_t* operation) {
    if (!connection.valid) {
        AddLogFormatUtf16(u"有効なネットワークハンドルではありません in %s", operation);
    } else if (connection.failed) {
        AddLogFormatUtf16(u"このネットワークハンドルにはエラーが発生しています in %s", operation);
    }
    return connection.valid && !connection.failed;
}

// With `transfer` either recv or send. True once all of the prefix is through.
template <class Transfer>
bool FinishPrefix(win::SOCKET socket, LengthPrefix& prefix, Transfer transfer) {
    while (prefix.left > 0) {
        const int count = transfer(socket, prefix.bytes.end() - prefix.left, prefix.left, 0);
        if (count <= 0) return false;
        prefix.left -= count;
    }
    return true;
}

int BeginIncomingMessage(NetworkHandle& connection) {
    const int size = ByteReader(connection.incomingLength.bytes).I32();
    if (size < 0 || size > longestNetworkMessage || ReserveRingBuffer(connection.received, size) != 0) {
        connection.failed = true;
        return AddErrorLogFormatUtf16(
            u"受信データを保存するリングバッファのリサイズに失敗しました(データサイズ %d byte)", size);
    }
    connection.incomingSize = connection.incomingLeft = size;
    return 0;
}

// False when nothing more has arrived.
bool ReceivePiece(NetworkHandle& connection) {
    constexpr int64_t longestRead = 16 << 10;
    RingBuffer& ring = connection.received;
    const int64_t end = (ring.readPosition + ring.storedBytes) % ring.size;
    const auto room = static_cast<int>(std::min<int64_t>({connection.incomingLeft, ring.size - end, longestRead}));
    const int count = WinApi().recv(connection.socket, &ring.data[end], room, 0);
    if (count <= 0) return false;
    ring.storedBytes += count;
    connection.incomingLeft -= count;
    if (connection.incomingLeft == 0) connection.completeBytes += connection.incomingSize;
    return true;
}

// All that is queued becomes one message, as far as the other side may take it.
void BeginOutgoingMessage(NetworkHandle& connection) {
    connection.outgoingLeft = static_cast<int>(std::min<int64_t>(connection.queued.storedBytes, longestNetworkMessage));
    LengthPrefix& prefix = connection.outgoingLength;
    for (uint8_t& byte : prefix.bytes) byte = static_cast<uint8_t>(connection.outgoingLeft >> 8 * prefix.left++);
}

// False when the socket takes nothing more.
bool SendPiece(NetworkHandle& connection) {
    RingBuffer& ring = connection.queued;
    const auto size = static_cast<int>(std::min<int64_t>(connection.outgoingLeft, ring.size - ring.readPosition));
    const int count = WinApi().send(connection.socket, &ring.data[ring.readPosition], size, 0);
    if (count <= 0) return false;
    ring.readPosition += count;
    ring.storedBytes -= count;
    connection.outgoingLeft -= count;
    NormalizeRingBufferPositions(ring);
    return true;
}

}  // namespace

RingBuffer& NormalizeRingBufferPositions(RingBuffer& ring) {
    if (ring.readPosition == ring.size) ring.readPosition = 0;
    return ring;
}

int ReceiveMessages(NetworkHandle& connection) {
    if (!IsUsable(connection, u"RecvSocket")) return -1;
    while (connection.framed && connection.readsLeft > 0) {
        --connection.readsLeft;
        if (connection.incomingLeft == 0) {
            // A part of a length is taken too: left in the socket, it would be told of without end.
            LengthPrefix& prefix = connection.incomingLength;
            if (prefix.left == 0) prefix.left = static_cast<int>(prefix.bytes.size());
            if (!FinishPrefix(connection.socket, prefix, WinApi().recv)) break;
            if (BeginIncomingMessage(connection) != 0) return -1;
        } else if (!ReceivePiece(connection)) {
            break;
        }
    }
    return 0;
}

int SendMessages(NetworkHandle& connection) {
    if (!IsUsable(connection, u"SendSocket")) return -1;
    while (connection.framed && connection.queued.storedBytes > 0) {
        if (connection.outgoingLeft == 0) BeginOutgoingMessage(connection);
        if (!FinishPrefix(connection.socket, connection.outgoingLength, WinApi().send) || !SendPiece(connection)) break;
    }
    return 0;
}

}  // namespace qz
