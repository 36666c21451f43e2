/*
 * Hands out numbered tickets, so that threads get the lock in the order in which they came, while
 * its owner only raises the depth.
 */
#include "QzFunctionLock.h"

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

namespace qz {

namespace {

std::mutex guard;  // guards all that follows
std::condition_variable turnChanged;
std::thread::id owner;
int depth = 0;
uint64_t nextTicket = 0;  // of the next thread to arrive
uint64_t ticketOnTurn = 0;

}  // namespace

void EnterFunctionLock() {
    std::unique_lock lock(guard);
    if (owner != std::this_thread::get_id()) {
        const uint64_t ticket = nextTicket++;
        turnChanged.wait(lock, [ticket] { return ticket == ticketOnTurn; });
        owner = std::this_thread::get_id();
    }
    ++depth;
}

void LeaveFunctionLock() {
    const std::lock_guard lock(guard);
    if (--depth > 0) return;
    owner = {};
    ++ticketOnTurn;
    // Wakes all, because just one waiting thread has the ticket on turn and notify_one might pick
    // another.
    turnChanged.notify_all();
}

}  // namespace qz
