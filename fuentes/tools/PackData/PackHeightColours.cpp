/*
 * Turns each text scale into a binary one: a header with the count, then packed records of 21
 * bytes.
 */
#include <cmath>
#include <cstdio>
#include <cstring>

#include "tools/PackData/PackData.h"

template <class T>
static void Put(std::string& out, T value) {
    char bytes[sizeof value];
    std::memcpy(bytes, &value, sizeof value);
    out.append(bytes, sizeof value);
}

// Colour scales of heights: "height #rrggbb" a line, in ascending order. Legends show 0 to 4000 metres.
static const Packer kPacker("HeightColours", {"hipcolrs"}, [](Packing& p) {
    for (const Path& file : p.Files("hipcolrs", ".txt")) {
        std::string colours;
        int count = 0;
        double last = -1e9;
        for (const PackLine& l : p.Lines(file)) {
            double height;
            unsigned red, green, blue;
            char rest;
            // Four values and not five: the last %c catches anything behind the colour. The length
            // is checked because %2x is content with one digit, so "#12345" would pass. Equal
            // heights are allowed, falling ones aren't.
            if (std::sscanf(l.text.c_str(), "%lf #%2x%2x%2x%c", &height, &red, &green, &blue, &rest) != 4 ||
                !std::isfinite(height) || height < last || l.text.size() - l.text.find('#') != 7) {
                p.Error(file, l.number, "this isn't a height, from the lowest on, and its colour as #rrggbb");
                continue;
            }
            last = height;
            count++;
            // Red goes into the lowest byte: #ff8000 becomes 0x0080ff.
            Put(colours, red | green << 8 | blue << 16);
            Put(colours, '\1');  // at that height whatever is shown
            Put(colours, height);
            Put(colours, height);
        }
        if (p.Lines(file).empty()) p.Error(file, 1, "there is no colour");
        std::string out;
        Put(out, 1);
        Put(out, 0.0);
        Put(out, 4000.0);
        // The count precedes the records, which is why these are gathered in a string of their
        // own.
        Put(out, count);
        p.Write(file.stem().string() + ".hipcolrs", out + colours);
    }
});
