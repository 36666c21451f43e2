#pragma once

// The machine's physical memory, and what the program holds of its own. 0 where the system doesn't tell.
int TotalMegabytes();
int FreeMegabytes();
int UsedMegabytes();
