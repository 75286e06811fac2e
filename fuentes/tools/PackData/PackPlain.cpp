/*
 * Copies each file that no packer's sources claim. Files of settings are checked line by line on
 * the way, and XML goes through XmlSource, whose bytes are written in place of the raw file.
 */
#include <algorithm>

#include "tools/PackData/PackData.h"
#include "tools/PackData/XmlSource.h"

// Settings: sections, keys that stand once, and comments.
static void CheckSettings(Packing& p, const Path& file) {
    std::set<std::string> keys;
    std::string section;
    for (const PackLine& l : p.Lines(file)) {
        const size_t equals = l.text.find('=');
        if (l.text[0] == ';') continue;
        if (l.text[0] == '[' && l.text.ends_with(']'))
            section = l.text;
        else if (section.empty() || equals == l.text.npos)
            p.Error(file, l.number, "neither [Section] nor key=value");
        else if (!keys.insert(section + l.text.substr(0, equals)).second)
            p.Error(file, l.number, "this key stands twice");
    }
}

// All that no other packer takes, copied as it is.
static const Packer kPacker("Plain", {"CMakeLists.txt"}, [](Packing& p) {
    for (const Path& file : p.Files("")) {
        // Paths are compared part by part: the source "navigation" takes "navigation/voices.txt"
        // but not "navigation2/voices.txt". A source that is a file takes just that file.
        const bool taken = std::ranges::any_of(Packer::All(), [&](const Packer* other) {
            return std::ranges::any_of(other->sources, [&](const Path& source) {
                return std::ranges::mismatch(source, file).in1 == source.end();
            });
        });
        if (taken) continue;
        const bool xml = file.extension() == ".vxml" || file.extension() == ".xml";
        if (file.extension() == ".default") CheckSettings(p, file);
        p.Write(file, xml ? XmlSource(p, file).bytes : p.Read(file));
    }
});
