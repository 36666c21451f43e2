#pragma once

// Pictures that will be needed soon, loaded on other threads before that.
namespace qz {

int LoadGraphAhead(const char* path);  // begins, in the order of the calls; 0, or -1 when it has to wait for its turn

// The new graph of a file that was begun, once. -1 for any other, and when it can't be loaded: LoadGraphFile tells why.
int TakeGraphAhead(const char* path);

int ForgetGraphsAhead();  // those that nobody has taken; 0

}  // namespace qz
