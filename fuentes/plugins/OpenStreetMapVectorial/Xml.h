/*
 * Feeds a file to expat block by block and passes the elements on to a handler of any type.
 * Control goes from ParseXml into the library, from there into the two callbacks, and back; a
 * Context on the stack carries the handler in and an exception out. ParseXml leaves the file open
 * for its caller, while OpenFile closes the one it holds.
 */
#pragma once
#include <expat.h>

#include <cstdio>
#include <exception>
#include <memory>
#include <string>

#include "plugins/common/Host.h"

struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using OpenFile = std::unique_ptr<std::FILE, CloseFile>;

// Calls handler.start_element(name, attributes) and handler.end_element(name) for all of a file. Attributes
// are names and values in turn, ended by null. False without a text after a cancel.
template <class Handler>
bool ParseXml(std::FILE* file, Handler& handler, Progress& progress, std::string& error) {
    constexpr size_t kBlockSize = 1 << 16;
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> xml(XML_ParserCreate(nullptr),
                                                                           XML_ParserFree);
    if (!xml) throw std::bad_alloc();
    struct Context {
        Handler& handler;
        XML_Parser xml;
        std::exception_ptr thrown;  // mustn't pass through the library
    } context{handler, xml.get(), {}};

    XML_SetUserData(xml.get(), &context);
    XML_SetStartElementHandler(xml.get(), [](void* data, const char* name, const char** attributes) {
        Context& c = *static_cast<Context*>(data);
        try {
            c.handler.start_element(name, attributes);
        } catch (...) {
            // Kept until XML_ParseBuffer has returned, and thrown again there. XML_FALSE makes the
            // stop final.
            c.thrown = std::current_exception();
            XML_StopParser(c.xml, XML_FALSE);
        }
    });
    XML_SetEndElementHandler(xml.get(), [](void* data, const char* name) {
        static_cast<Context*>(data)->handler.end_element(name);
    });

    // The same open file can thus be parsed again, wherever the last read ended.
    std::rewind(file);
    // The start value only lets the loop begin. A short block ends it and is passed as the last
    // one, so a file of exactly 65536 bytes takes a second, empty block.
    for (size_t read = kBlockSize; read == kBlockSize;) {
        void* block = XML_GetBuffer(xml.get(), kBlockSize);
        if (!block) throw std::bad_alloc();
        read = std::fread(block, 1, kBlockSize, file);
        const bool parsed = XML_ParseBuffer(xml.get(), int(read), read < kBlockSize) == XML_STATUS_OK;
        // Tested before parsed, since the stop makes parsing fail too and the general text would
        // hide the cause.
        if (context.thrown) std::rethrow_exception(context.thrown);
        if (!parsed) return Fail(error, "Error de Parsing file");
        if (!progress.Advance(int64_t(read))) return false;
    }
    return true;
}
