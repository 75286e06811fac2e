#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/TStringNomFitx.h"

// Everything that reads bytes from outside: files, replies, and what devices send. Each has one row in a
// table of its topic (…Readers.cpp), from which both the short test and the long runs of ./fuzz are made.
//
// Valid inputs of the reader NAME are the files in seeds/NAME. An input that once did harm stays there too.

struct Input {
    std::string_view bytes;
    TStringNomFitx file;  // where they lie; none when the reader takes them from memory
};

struct Reader {
    const char* name;
    const char* file;  // the name that a file of the kind needs; null: the reader takes bytes
    std::function<void(const Input&)> read;
};

const std::vector<Reader>& AllReaders();
const Reader* FindReader(std::string_view name);  // null: there is none
std::vector<std::string> SeedsOf(const Reader& reader);

// Gives the reader these bytes, which may be anything. Refusals are expected; an exception that leaves the
// reader is as bad as a crash.
void Feed(const Reader& reader, std::string_view bytes);

std::vector<Reader> TrackReaders();   // tracks, waypoints, routes, flights
std::vector<Reader> MapReaders();     // maps, vectors, heights, addresses, road networks
std::vector<Reader> DataReaders();    // images, archives, markup, settings, scripts
std::vector<Reader> PlugInReaders();  // what the plug-ins open
std::vector<Reader> DeviceReaders();  // what receivers send, and what units say of themselves
std::vector<Reader> ReplyReaders();   // what servers answer
