#pragma once
#include <minizip/ioapi.h>

class TFicheroZKV;

// Lets the zip library work on an open file of this program, which stays the caller's.
zlib_filefunc64_def ZipFunctions(TFicheroZKV& file);
