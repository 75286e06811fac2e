#pragma once
#include "files/markup/TItemXML.h"
#include "tools/PackData/PackData.h"

// An XML file of data/, read so that an error can name the line of the element that it is about.
//
// A file that isn't well-formed is an error by itself; `good` is false then.
class XmlSource {
public:
    XmlSource(Packing& p, const Path& file);
    XmlSource(const XmlSource&) = delete;

    void Error(const TItemXML& element, const std::string& text) const;  // `root`, or an element below it

    const std::string bytes;
    TItemXML root;
    bool good = false;

private:
    Packing& p_;
    const Path file_;
    std::map<const TItemXML*, int> lines_;
};
