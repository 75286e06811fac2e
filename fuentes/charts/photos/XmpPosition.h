#pragma once
#include <vector>

class TFicheroZKV;

struct FilePart {
    long long start, length;
};

// Where the XMP packets of a JPEG file tell a position, in the order of the file. With blanks instead they
// stay valid, and tell none.
std::vector<FilePart> XmpPositions(TFicheroZKV& jpeg);
