#pragma once

// Pictures and movies that will be needed soon, loaded on other threads before that.
namespace qz {

enum class GraphNeed {
    Now,    // one of many pictures that are about to be taken over; the thread that does so helps to load them
    Later,  // a picture or a movie that is left to the other threads
};
// Begins the load of a file, behind those begun before. 0, or -1 when there is no thread for it.
int LoadGraphAhead(const char* path, GraphNeed need = GraphNeed::Now);

// The new graph of a file that is loaded or being loaded, once. -1 for any other, and when the load fails:
// LoadGraphFile then does it, or tells why not.
int TakeGraphAhead(const char* path);

int GiveUpGraphAhead(const char* path);  // 0; also when it wasn't begun

}  // namespace qz
