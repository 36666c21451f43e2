#pragma once

// Of the machine's physical memory.
int FreeMegabytes();
