/*
 * Reads an XML file twice: expat checks it strictly and notes the line of each start tag, then
 * TGestorXML builds the tree in `root`. Both meet the elements in the same order, so the nth
 * element of the tree gets the nth line, which Error looks up by the element's address.
 */
#include "tools/PackData/XmlSource.h"

#include "files/markup/Expat.h"

#include "files/markup/TGestorXML.h"

// The elements in the order of their start tags.
static void Collect(const TItemXML& element, std::vector<const TItemXML*>& all) {
    all.push_back(&element);
    // Attributes are items of the tree too, but have no start tag; counting them would shift the
    // lines of later elements.
    for (int i = 0; i < element.Numero(); i++)
        if (!element[i].IsAttribute) Collect(element[i], all);
}

XmlSource::XmlSource(Packing& p, const Path& file) : bytes(p.Read(file)), p_(p), file_(file) {
    // The program's reader keeps no lines, and forgives more.
    struct Tags {
        XML_Parser parser = XML_ParserCreate(nullptr);
        std::vector<int> lines;
        ~Tags() { XML_ParserFree(parser); }
        int Line() const { return static_cast<int>(ExpatLine(parser)); }
    } tags;
    XML_SetUserData(tags.parser, &tags);
    XML_SetStartElementHandler(tags.parser, [](void* data, const char*, const char**) {
        Tags& t = *static_cast<Tags*>(data);
        t.lines.push_back(t.Line());
    });
    DString error;
    if (XML_Parse(tags.parser, bytes.data(), static_cast<int>(bytes.size()), 1) == XML_STATUS_ERROR)
        p.Error(file, tags.Line(), XML_ErrorString(XML_GetErrorCode(tags.parser)));
    else if (!(good = TGestorXML().Lee_Str(bytes.c_str(), root, error)))
        p.Error(file, 1, error.c_str());
    // Without a tree `lines_` stays empty, and Error would throw.
    if (!good) return;
    std::vector<const TItemXML*> elements;
    Collect(root, elements);
    for (size_t i = 0; i < elements.size(); ++i) lines_[elements[i]] = tags.lines.at(i);
}

void XmlSource::Error(const TItemXML& element, const std::string& text) const {
    p_.Error(file_, lines_.at(&element), text);
}
