/*
 * Tests connections over real loopback sockets, with the test itself playing the peer. SetUp fills
 * in the module's state by hand: a window that passes socket messages to OnSocketEvent, the handle
 * type and a listener. Call and Connect then bring the peer in, Say and Hear exchange bytes with
 * it, and the library side works through RecvSocket, SendSocket or the pump. On the wire each
 * message is a length of four bytes followed by its data, while the ring buffers of a connection
 * hold the data alone.
 */
#include "QzNetwork.h"

#include <gmock/gmock.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <cstring>
#include <thread>

#include "LibraryTest.h"

namespace {

using namespace qz;
using namespace std::string_literals;
using testing::HasSubstr;

// Gives the four bytes in the machine's own order, as they lie in memory.
std::string Length(int32_t size) { return {reinterpret_cast<const char*>(&size), sizeof size}; }

std::string Pattern(int size) {
    std::string bytes(size, 0);
    // 251 is prime, so the pattern does not repeat in step with sizes that are powers of two, and
    // data moved by 256 bytes would be noticed.
    for (int i = 0; i < size; ++i) bytes[i] = static_cast<char>(i % 251);
    return bytes;
}

// The module as its start would leave it, listening on the loopback address, and a peer that the test plays.
class NetworkTest : public LibraryTest {
protected:
    void SetUp() override {
        ASSERT_EQ(InitializeLibrary(), 0);
        win::WNDCLASSEXW windowClass = {.lpszClassName = u"Sockets"};
        windowClass.lpfnWndProc = [](win::HWND window, win::UINT message, win::WPARAM wParam, win::LPARAM lParam) {
            // Socket messages go to the module; the rest must reach DefWindowProcW for the window
            // to be created at all.
            return (message == socketMessage ? OnSocketEvent : win::DefWindowProcW)(window, message, wParam, lParam);
        };
        win::RegisterClassExW(&windowClass);
        network.window = win::CreateWindowExW(0, u"Sockets", u"", 0, 0, 0, 1, 1, nullptr, nullptr, nullptr, nullptr);
        network.started = true;
        // Room for three handles: the listener and two connections. KeepsNoHandleOfAFailedAccept
        // relies on this limit.
        RegisterHandleType<NetworkHandle>(3, u"Network");
        ASSERT_TRUE(Listen(sockaddr_in{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}}));
    }
    void TearDown() override {
        LibraryTest::TearDown();
        close(peer);
    }

    template <class Address>
    bool Listen(Address wanted) {
        // Replaces the listener of an earlier call, which makes room among the three handles.
        ReleaseHandle(network.listener);
        addressSize = sizeof wanted;
        std::memcpy(&address, &wanted, addressSize);
        // Nonblocking, so that an accept with nobody calling fails at once instead of hanging the
        // test.
        const int listener = socket(address.ss_family, SOCK_STREAM | SOCK_NONBLOCK, 0);
        network.listener = NewHandle(HandleType::Network);
        Listener().socket = listener;
        Listener().valid = true;
        Listener().isIpv6 = address.ss_family == AF_INET6;
        // The wanted address has port 0, which lets the system choose a free one. getsockname then
        // writes the chosen port into address, where Call finds it.
        return bind(listener, Place(), addressSize) == 0 && listen(listener, 8) == 0 &&
               getsockname(listener, Place(), &addressSize) == 0;
    }
    static NetworkHandle& Listener() { return *FindHandleRecord<NetworkHandle>(network.listener); }
    sockaddr* Place() { return reinterpret_cast<sockaddr*>(&address); }

    void Call() {
        close(peer);
        peer = socket(address.ss_family, SOCK_STREAM, 0);
        ASSERT_EQ(connect(peer, Place(), addressSize), 0);
        // Waits until the listener has the call, so that an accept right after this finds it.
        AwaitInput(Listener());
    }
    NetworkHandle& Connect() {
        Call();
        EXPECT_EQ(AcceptNetWork(), 1);
        return *Accepted();
    }
    // With two connections open this gives the one visited last.
    static NetworkHandle* Accepted() {
        NetworkHandle* found = nullptr;
        ForEachHandle<NetworkHandle>([&](NetworkHandle& each) {
            if (each.handle != network.listener) found = &each;
        });
        return found;
    }
    static void AwaitInput(const NetworkHandle& connection) {
        pollfd state = {static_cast<int>(connection.socket), POLLIN, 0};
        ASSERT_EQ(poll(&state, 1, 10'000), 1);
    }
    // Needs an accepted connection. It returns once something has arrived there, which need not be
    // all the bytes.
    void Say(const std::string& bytes) {
        ASSERT_EQ(write(peer, bytes.data(), bytes.size()), std::ssize(bytes));
        AwaitInput(*Accepted());
    }
    static std::string Take(RingBuffer& ring, int64_t size) {
        std::string bytes(size, 0);
        EXPECT_EQ(ReadRingBuffer(ring, bytes.data(), size), 0);
        return bytes;
    }
    // While the library pumps.
    std::string Hear(size_t size) {
        std::string bytes(size, 0);
        // Gives up after 1000 polls of about a millisecond without input. An incomplete answer
        // keeps its zero bytes and fails the comparison in the caller.
        for (size_t done = 0, idle = 0; done < size && idle < 1000; PumpWindowMessages()) {
            pollfd state = {peer, POLLIN, 0};
            // Counting at least 1 for a read that gives 0 or -1 lets the loop end when the
            // connection is closed.
            poll(&state, 1, 1) == 1 ? done += std::max<ssize_t>(read(peer, &bytes[done], size - done), 1) : ++idle;
        }
        return bytes;
    }

    sockaddr_storage address{};
    socklen_t addressSize = 0;
    int peer = -1;
};

TEST_F(LibraryTest, DoesNoNetworkingUntilThatIsStarted) {
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_EQ(ProcessNetworkMessages(true), 0);
    EXPECT_EQ(ShutdownNetwork(), 0);
    EXPECT_EQ(RecvSocket(0), -1);
    EXPECT_EQ(SendSocket(0), -1);
    EXPECT_EQ(AcceptNetWork(), -1);
    EXPECT_EQ(WinSendMessage(GetMainWindowHandle(), socketMessage, 7, win::FD_READ), 0);
    EXPECT_THAT(Read("Log.txt"), testing::EndsWith("通信エラー No.1\r\n"));
    EXPECT_THAT(Read("Log.txt"), testing::Not(HasSubstr("ネットワークログ")));
}

TEST_F(NetworkTest, AcceptsWhoeverCallsWhileItPumps) {
    for (const bool ipv6 : {false, true}) {
        if (ipv6 && !Listen(sockaddr_in6{.sin6_family = AF_INET6, .sin6_addr = in6addr_loopback})) {
            GTEST_SKIP() << "this machine has no IPv6";
        }
        // Asks for a message on the next call, so the pump alone must lead to the accept.
        win::WSAAsyncSelect(Listener().socket, network.window, socketMessage, win::FD_ACCEPT);
        Call();
        PumpWindowMessages();
        const NetworkHandle* connection = Accepted();
        ASSERT_TRUE(connection);
        sockaddr_in6 own;  // the port has the same place in both kinds
        socklen_t size = sizeof own;
        getsockname(peer, reinterpret_cast<sockaddr*>(&own), &size);
        EXPECT_EQ(connection->port, own.sin6_port);
        EXPECT_EQ(connection->isIpv6, ipv6);
        EXPECT_EQ(connection->address[0], ipv6 ? 0 : 127);
        EXPECT_EQ(connection->address[ipv6 ? 15 : 3], 1);
        ReleaseHandle(connection->handle);
        char byte;
        EXPECT_EQ(read(peer, &byte, 1), 0) << "the socket goes with its handle";
    }
}

TEST_F(NetworkTest, KeepsNoHandleOfAFailedAccept) {
    // Nobody has called yet, so accept would block, which is Winsock's error 10035.
    EXPECT_EQ(AcceptNetWork(), -1);
    EXPECT_THAT(Read("Log.txt"), HasSubstr("ネットワークログ。acceptに失敗しました[10035]"));
    Call();
    win::testing::FailCall("WSAAsyncSelect");
    EXPECT_EQ(AcceptNetWork(), -1);
    EXPECT_THAT(Read("Log.txt"), HasSubstr("WSAAsyncSelectのエラー in AcceptNetWork[10022]"));
    EXPECT_FALSE(Accepted());

    Connect();
    Connect();
    // The listener and two connections use up the three handles, so this call cannot get one.
    Call();
    EXPECT_EQ(AcceptNetWork(), -1);
    EXPECT_THAT(Read("Log.txt"), HasSubstr("accept 用のハンドル作成に失敗しました"));
}

TEST_F(NetworkTest, ReceivesMessagesHoweverTheyAreCut) {
    NetworkHandle& connection = Connect();
    // The first two pieces make the length 5 and "he". The third completes "hello", adds an empty
    // message and "ab", which makes 7, and begins a length that the fourth completes; "!" makes 8.
    // The s suffix keeps the zero bytes, at which a plain literal would end.
    const struct {
        std::string bytes;
        int complete;
    } pieces[] = {
        {"\5\0"s, 0}, {"\0\0he"s, 0}, {"llo" + Length(0) + Length(2) + "ab\1", 7}, {"\0\0\0"s, 7}, {"!", 8},
    };
    for (const auto& piece : pieces) {
        Say(piece.bytes);
        PumpWindowMessages();
        EXPECT_EQ(connection.completeBytes, piece.complete);
    }
    EXPECT_EQ(Take(connection.received, 8), "helloab!");

    // A message of exactly the ring's size must fit without making the ring grow, although eight
    // bytes have already passed through it.
    const int64_t ringSize = connection.received.size;
    const std::string overTheEnd = Pattern(static_cast<int>(ringSize));
    Say(Length(static_cast<int>(ringSize)) + overTheEnd);
    EXPECT_EQ(RecvSocket(connection.handle), 0);
    EXPECT_EQ(connection.received.size, ringSize);
    EXPECT_EQ(Take(connection.received, ringSize), overTheEnd);
}

TEST_F(NetworkTest, GoesOnWhileAPeerNeverStopsSending) {
    NetworkHandle& connection = Connect();
    // Each message carries one byte, so completeBytes counts messages. One pump may complete at
    // most readsPerTurn of them, and the whole flood takes four pumps or more.
    constexpr int messages = 4 * readsPerTurn;
    std::string flood;
    for (const char byte : Pattern(messages)) flood += Length(1) + byte;
    Say(flood);
    PumpWindowMessages();
    EXPECT_GT(connection.completeBytes, 0);
    EXPECT_LE(connection.completeBytes, readsPerTurn) << "the pump returns although more is there";
    for (int pumps = 0; pumps < 100 && connection.completeBytes < messages; ++pumps) PumpWindowMessages();
    EXPECT_EQ(Take(connection.received, messages), Pattern(messages));
}

TEST_F(NetworkTest, DropsAPeerThatClaimsAnImpossibleLength) {
    for (const int length : {-1, INT32_MIN, longestNetworkMessage + 1, INT32_MAX}) {
        NetworkHandle& connection = Connect();
        // Copied, because the pump below releases the handle and the reference to its record is no
        // good afterwards.
        const int handle = connection.handle;
        Say(Length(length) + "more");
        // The bad length marks the connection as failed: receiving and sending are refused from
        // then on, no buffer is made for the claimed size, and the handle itself goes with the
        // next pump.
        EXPECT_EQ(RecvSocket(handle), -1);
        EXPECT_EQ(SendSocket(handle), -1);
        EXPECT_EQ(connection.received.size, 0);
        EXPECT_THAT(Read("Log.txt"), HasSubstr("(データサイズ " + std::to_string(length) + " byte)"));
        PumpWindowMessages();
        EXPECT_FALSE(FindHandleRecord(handle));
    }
    EXPECT_THAT(Read("Log.txt"), HasSubstr("このネットワークハンドルにはエラーが発生しています in SendSocket"));
}

TEST_F(NetworkTest, SendsWhatIsQueuedAsFastAsThePeerTakesIt) {
    NetworkHandle& connection = Connect();
    RingBuffer& queued = connection.queued;
    WriteRingBuffer(queued, "hello", 5);
    EXPECT_EQ(SendSocket(connection.handle), 0);
    EXPECT_EQ(Hear(9), Length(5) + "hello");

    const std::string overTheEnd = Pattern(static_cast<int>(queued.size));
    WriteRingBuffer(queued, overTheEnd.data(), queued.size);
    SendSocket(connection.handle);
    EXPECT_EQ(Hear(4 + overTheEnd.size()), Length(static_cast<int>(queued.size)) + overTheEnd);

    const int room = 64 << 10;
    // A small send buffer makes sure that two megabytes cannot leave in one go while the peer is
    // not reading.
    setsockopt(static_cast<int>(connection.socket), SOL_SOCKET, SO_SNDBUF, &room, sizeof room);
    const std::string large = Pattern(2 << 20);
    WriteRingBuffer(queued, large.data(), std::ssize(large));
    SendSocket(connection.handle);
    ASSERT_GT(queued.storedBytes, 0);
    // Queued while the large message is still on its way, so it must get a length of its own
    // instead of being counted to that one.
    WriteRingBuffer(queued, "next", 4);
    // The 12 bytes are two lengths of 4 and "next". Comparing inside EXPECT_TRUE keeps megabytes
    // of data out of a failure report.
    EXPECT_TRUE(Hear(large.size() + 12) == Length(2 << 20) + large + Length(4) + "next");
}

TEST_F(NetworkTest, LeavesAloneWhatIsNotItsToTouch) {
    // Has to be set before the connection is accepted. RecvSocket then succeeds but leaves the
    // bytes in the socket.
    network.noFraming = true;
    NetworkHandle& connection = Connect();
    Say(Length(1) + "x");
    EXPECT_EQ(RecvSocket(connection.handle), 0);
    EXPECT_EQ(connection.received.storedBytes, 0);

    connection.framed = connection.deleting = true;
    // An event for a handle that is being deleted is just noted in readWaits; no bytes are read.
    EXPECT_EQ(OnSocketEvent(network.window, socketMessage, connection.socket, win::FD_READ), 1);
    EXPECT_TRUE(connection.readWaits && !connection.writeWaits);
    EXPECT_EQ(RecvSocket(connection.handle), -1);
    connection.deleting = connection.valid = false;
    EXPECT_EQ(RecvSocket(connection.handle), -1);
    EXPECT_THAT(Read("Log.txt"), HasSubstr("有効なネットワークハンドルではありません in RecvSocket"));
    EXPECT_EQ(connection.received.storedBytes, 0);
}

TEST_F(NetworkTest, FollowsAConnectionFromItsBeginningToItsEnd) {
    NetworkHandle& connection = Connect();
    const int handle = connection.handle;
    connection.connecting = connection.expectsConnection = true;
    // The high word carries the error, here 10061 for a refused connection, so the handle must not
    // count as connected.
    OnSocketEvent(network.window, socketMessage, connection.socket, win::MAKELPARAM(win::FD_CONNECT, 10061));
    EXPECT_FALSE(connection.connected);
    win::WSAAsyncSelect(connection.socket, network.window, socketMessage,
                        win::FD_CONNECT | win::FD_READ | win::FD_CLOSE);
    ProcessNetworkMessages(false);
    EXPECT_TRUE(connection.connected && !connection.connecting);

    Say(Length(3) + "bye");
    shutdown(peer, SHUT_WR);
    // The poll on no sockets sleeps for a millisecond and gives 0, so the argument is true each
    // time. The loop ends as soon as the close has been noticed.
    for (int i = 0; i < 1000 && connection.connected; ++i) ProcessNetworkMessages(poll(nullptr, 0, 1) == 0);
    EXPECT_FALSE(connection.connected);
    PumpWindowMessages();
    ASSERT_TRUE(FindHandleRecord(handle)) << "what it said last can still be read";
    EXPECT_EQ(Take(connection.received, 3), "bye");

    // With its data taken and expectsConnection set again, the closed connection no longer
    // outlives a pump.
    connection.expectsConnection = true;
    PumpWindowMessages();
    EXPECT_FALSE(FindHandleRecord(handle));
}

TEST_F(NetworkTest, EndsWithTheLibrary) {
    Connect();
    // Stands in for the module's worker: it runs until it is told to end and reports that it has.
    // TerminateLibrary must set workerMustEnd, or the thread would spin for good.
    const auto work = [](void*) -> win::DWORD {
        while (!network.workerMustEnd) std::this_thread::yield();
        return network.workerEnded = true;
    };
    network.worker = win::CreateThread(nullptr, 0, work, nullptr, 0, nullptr);
    TerminateLibrary();
    char byte;
    // Reading 0 bytes means that the library's end of the connection has been closed.
    EXPECT_EQ(read(peer, &byte, 1), 0);
    EXPECT_FALSE(network.started || network.worker || IsHandleTypeRegistered(HandleType::Network));
    EXPECT_FALSE(win::FindWindowW(u"Sockets", nullptr));
    EXPECT_THAT(Read("Log.txt"), HasSubstr("ネットワーク関連の終了処理は完了しました"));
}

}  // namespace
