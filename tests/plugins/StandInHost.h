/*
 * Lets tests call a plug-in's exported functions straight from its shared library. PlugIn loads
 * the library and ENTRY looks up a function by name; the other structs extend the plug-in
 * interface's records, so that one object is both the argument and the place where the results
 * gather. Their callbacks capture nothing and get the record back as a base pointer, which they
 * cast down to reach the test's own fields. OpenRaster and OpenVector open in the constructor and
 * close in the destructor through a reference to the PlugIn, which must therefore outlive them.
 */
#pragma once
#include <dlfcn.h>

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <vector>

#include "plugins/Include_DLL_PlugInMapas.h"

// As much of a host as it takes to call the built plug-ins, without the program.

struct PlugIn {
    // file is declared before library, so its text is ready when dlopen needs it. RTLD_NOW
    // resolves undefined functions at once, so a plug-in that lacks one fails here with the
    // loader's message and not in the middle of a test.
    explicit PlugIn(const std::string& name)
        : file(BUILD_DATA "/../plugins/VarnoPlugIn_" + name + ".so"),
          library(dlopen(file.c_str(), RTLD_NOW)) {
        if (!library) throw std::runtime_error(dlerror());
    }
    std::string file;
    void* library;
};

// ENTRY(plugIn, Init)(&out)
#define ENTRY(plugIn, name) \
    reinterpret_cast<decltype(&VarnoPlugIn_##name)>(dlsym((plugIn).library, "VarnoPlugIn_" #name))

// Holds the last text sent, since each call replaces the one before. The callback writes to the
// record it is handed, so a copy of a channel fills its own text.
struct TextChannel : TStringPlugIn {
    TextChannel() {
        FuncCallbackSetString = [](TStringPlugIn* self, const char* t) {
            static_cast<TextChannel*>(self)->text = t;
            return 1;
        };
    }
    std::string text;
};

// Answers 1 to each progress report, which asks the plug-in to stop; a zone read with it is
// expected to answer 0.
struct CancellingMonitor : TMonitorProcessPlugIn2 {
    CancellingMonitor() {
        FuncMonitor = [](TMonitorProcessPlugIn2*, int, intptr_t) { return 1; };
    }
};

// The calibration text, or "error: " and the reason.
inline std::string CalibrationOf(const PlugIn& plugIn, const char* path) {
    TextChannel result, err;
    return ENTRY(plugIn, Lee_Calibracion)(path, &result, &err) ? result.text : "error: " + err.text;
}

// What follows "key=" on its line.
inline std::string ValueOf(const std::string& text, const std::string& key) {
    // The first "key=" in the text counts. A missing key gives a sentence with the whole text, so
    // a failed comparison shows what was there.
    const size_t at = text.find(key + "=");
    if (at == text.npos) return "no " + key + " in " + text;
    const size_t start = at + key.size() + 1;
    // With no line break after the value, find_first_of gives npos; npos - start is still more
    // than what is left, and substr stops at the end of the text.
    return text.substr(start, text.find_first_of("\r\n", start) - start);
}

// What a shell command prints; it must succeed.
inline std::string Shell(const std::string& folder, const std::string& command) {
    // The quotes allow spaces in the folder's name. Because of && a folder that can't be entered
    // also ends in a non-zero status, and so in the exception below.
    std::FILE* pipe = popen(("cd '" + folder + "' && " + command).c_str(), "r");
    std::string output;
    // c is an int so that a byte of 0xFF in the output isn't taken for EOF.
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += char(c);
    if (pclose(pipe) != 0) throw std::runtime_error("failed: " + command);
    return output;
}

// Receives the pixels of one read. The plug-in fills in width, height and bitsPerPixel and then
// calls CallbackCreateDIB, which makes the buffer to suit.
struct Zone : TDatosZonaPlugIn {
    Zone() {
        CallbackCreateDIB = [](TDatosZonaPlugIn* record) {
            Zone& self = *static_cast<Zone*>(record);
            // Rows are padded to whole groups of 4 bytes: 33 pixels of 24 bits are 792 bits, (792
            // + 31) / 32 = 25 groups, so 100 bytes for 99 of colour.
            self.rowBytes = (self.width * self.bitsPerPixel + 31) / 32 * 4;
            // The height may be negative, hence abs. The 0xEE filling makes pixels that the
            // plug-in never wrote stand out in a comparison.
            self.bytes.assign(size_t(self.rowBytes) * std::abs(self.height), 0xEE);
            self.pixels = self.bytes.data();
            return int(self.rowBytes);
        };
    }

    // 0xAARRGGBB
    uint32_t Colour(int x, int y) const {
        // Row 0 is the first in memory. Coordinates aren't checked, so they must lie within the
        // zone that was read.
        const uint8_t* p = &bytes[size_t(y) * rowBytes + size_t(x) * bitsPerPixel / 8];
        if (bitsPerPixel > 8)
            return p[0] | p[1] << 8 | p[2] << 16 | uint32_t(bitsPerPixel == 32 ? p[3] : 255) << 24;
        // Pixels of less than a byte start at the high bits. With 4 bits, x = 0 shifts by 4 and x
        // = 1 by 0; with 1 bit, x = 10 is in byte 1 and shifts by 8 - 1 - 2 = 5.
        const int index = *p >> (8 - bitsPerPixel - x * bitsPerPixel % 8) & ((1 << bitsPerPixel) - 1);
        // Palette colours carry no opacity of their own, so it is added here. An index beyond the
        // palette reads as black.
        return 0xFF000000 | (index < coloursOrLayout ? palette[index] : 0);
    }

    std::vector<uint8_t> bytes;
    int answer = 0;
    TextChannel err;
};

// An open picture. It can't be copied, because the plug-in is given this object's address and a
// copy would close the same picture again.
struct OpenRaster : TDatosDibPlugIn {
    OpenRaster(const PlugIn& plugIn, const char* path, TInternetPlugIn* client = nullptr,
               const char* words = "")
        : plugIn(plugIn) {
        // The plug-in gets this record within Abre_Raster, so the channel, the client and the
        // options have to be in place before the call.
        optionLines = &lines;
        internet = client;
        options = words;
        open = ENTRY(plugIn, Abre_Raster)(path, this, &err);
    }
    OpenRaster(const OpenRaster&) = delete;
    // Closes even when opening failed, so the plug-in has to accept a record it refused.
    ~OpenRaster() { ENTRY(plugIn, Cierra_Raster)(this); }

    Zone Read(int left, int top, int right, int bottom, int wide, int high,
              TMonitorProcessPlugIn2* progress = nullptr) {
        Zone zone;
        zone.callerFlag = unmixed;
        // The entry takes left, right, top, bottom, unlike Read itself. It gets the addresses of
        // Read's own wide and high, so a size changed by the plug-in doesn't reach the caller.
        zone.answer = ENTRY(plugIn, Abre_Zona)(this, left, right, top, bottom, &wide, &high, &zone, &zone.err,
                                               progress);
        return zone;
    }

    const PlugIn& plugIn;
    TextChannel lines, err;
    bool open;
    bool unmixed = false;  // zones have only colours of the picture
};

// A layer or an element as it arrived.
struct Received : TLineAttributesPlugIn {
    // Copies the texts, with null as empty, so that label and iconFile don't depend on the
    // plug-in's pointers after the callback.
    explicit Received(const TLineAttributesPlugIn& record)
        : TLineAttributesPlugIn(record), label(name ? name : ""), iconFile(icon ? icon : "") {}

    // "1 2,3 4|5 6." : "|" before a further part, "." after the point that was flagged last.
    std::string Outline() const {
        std::string text;
        for (size_t i = 0; i < points.size(); i++) {
            char point[64];
            // A height of 0 is left out; printf ignores the argument that the shorter format
            // doesn't use. Three numbers of at most 16 characters, two spaces and the end mark
            // take 51 of the 64.
            std::snprintf(point, sizeof point, points[i].z ? "%.9g %.9g %.9g" : "%.9g %.9g", points[i].x,
                          points[i].y, points[i].z);
            // The first point gets no separator even if an island was announced before it, and an
            // island announced twice still gives one "|".
            text += (i == 0 ? "" : std::ranges::count(islands, i) ? "|" : ",") + std::string(point);
            if (i == lastPoint) text += ".";
        }
        return text;
    }

    std::string label, iconFile;
    std::vector<TVectorPointPlugIn> points;
    std::vector<size_t> islands;
    // SIZE_MAX means that no point came with the flag.
    size_t lastPoint = SIZE_MAX;
};

// Gathers what a plug-in reports while it reads a map. The number that NewLine returns is the
// element's index, which the plug-in hands back to NewPoint and NewIsland; at() throws if it is
// out of range.
struct VectorContent : TReadVectorMapPlugIn {
    VectorContent() {
        // Static, so that the callbacks can use it without a capture, which would keep them from
        // converting to plain function pointers.
        static constexpr auto of = [](TReadVectorMapPlugIn* self) {
            return static_cast<VectorContent*>(self);
        };
        NewLayer = [](TReadVectorMapPlugIn* self, TLineAttributesPlugIn* layer) {
            of(self)->layers.emplace_back(*layer);
            return -1;
        };
        NewLine = [](TReadVectorMapPlugIn* self, TLineAttributesPlugIn* element) {
            of(self)->elements.emplace_back(*element);
            return int(of(self)->elements.size()) - 1;
        };
        NewPoint = [](TReadVectorMapPlugIn* self, int line, TVectorPointPlugIn* point, bool last) {
            Received& element = of(self)->elements.at(line);
            // Must come before push_back, while the size is still the index of the point being
            // added.
            if (last) element.lastPoint = element.points.size();
            element.points.push_back(*point);
            return 0;
        };
        NewIsland = [](TReadVectorMapPlugIn* self, int line) {
            Received& element = of(self)->elements.at(line);
            // The index of the next point: after 4 points this notes 4, and the fifth point begins
            // the new part.
            element.islands.push_back(element.points.size());
            return line;
        };
        NewRestriction = [](TReadVectorMapPlugIn* self, TLineRestrictionsPlugIn* turn) {
            of(self)->restrictions.push_back({turn->from, turn->via, turn->to});
            return 1;
        };
    }

    std::vector<std::string> Outlines() const {
        std::vector<std::string> all;
        for (const Received& element : elements) all.push_back(element.Outline());
        return all;
    }
    const Received& LayerOf(const Received& element) const {
        for (const Received& layer : layers)
            if (layer.layerId == element.layerId) return layer;
        throw std::runtime_error("an element's layer wasn't announced");
    }

    std::vector<Received> layers, elements;
    std::vector<std::vector<int>> restrictions;
    bool ok = false;
};

// An open vector map: read by default, or created for writing when anew is set. Close can be
// called early to see its answer; the destructor calls it again, so the entry must bear a second
// call.
struct OpenVector : TVectorMapPlugIn {
    OpenVector(const PlugIn& plugIn, const char* path, bool anew = false) : plugIn(plugIn) {
        programFolder = BUILD_DATA;
        reading = !anew;
        writing = create = anew;
        open = ENTRY(plugIn, Open_Vector_Map)(path, this, &err);
    }
    OpenVector(const OpenVector&) = delete;
    ~OpenVector() { Close(); }

    VectorContent Read(const char* options = nullptr, const std::string& table = "",
                       TMonitorProcessPlugIn2* monitor = nullptr) {
        VectorContent content;
        const std::string configuration = table.empty() ? "" : "layers_config=" + table + "@@";
        content.options = options;
        // configuration is a named string so that this pointer holds throughout Read_Vector_Map3.
        content.configuration = configuration.c_str();
        // A map that didn't open isn't read; content then stays empty with ok false.
        content.ok = open && ENTRY(plugIn, Read_Vector_Map3)(this, &content, &err, monitor);
        return content;
    }
    // The element's number; 0 when it is refused.
    int Save(int number, uint8_t kind, std::vector<TVectorPointPlugIn> points) {
        TLineAttributesPlugIn element{.number = number, .kind = kind};
        // The number is taken from the element after the call, so one assigned by the plug-in is
        // what the caller gets.
        return ENTRY(plugIn, Add_Poliline_Vector_Map)(this, &element, int(points.size()), points.data(), &err)
                   ? element.number
                   : 0;
    }
    bool Delete(int number) { return ENTRY(plugIn, Delete_Poliline_Vector_Map)(this, number, &err); }
    bool Close() { return ENTRY(plugIn, Close_Vector_Map)(this, &err); }

    const PlugIn& plugIn;
    TextChannel err;
    bool open;
};
