#pragma once

// What this room tells of files, in the user's language once that is known: the first files are opened
// before, and tools have none. The English texts are listed in TIdiomaDef.cpp; others stay as they are.
const char* Told(const char* english);
