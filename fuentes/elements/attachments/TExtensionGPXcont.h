#pragma once
#include <memory>

#include "base/DString.h"

class TItemXML;

// An XML element of another program that came with a waypoint, and is written with it again.
//
// Most are never looked at, and a tree takes many times the room of its text: one that was read from a file
// is kept as text until somebody asks for `Item()`.
class TExtensionGPXcont {
public:
    // `startPos`: where the element began in its file; negative when it comes from none.
    TExtensionGPXcont(const TItemXML& element, long long startPos, long long endPos);
    ~TExtensionGPXcont();

    std::unique_ptr<TItemXML> item;  // null while it is text
    DString etiqueta;                // the element's name

    TItemXML* Item();  // parses it when needed; null, and a warning, when that fails
    TExtensionGPXcont* CloneNew() const;
    size_t MemoriaUsada() const;

private:
    TExtensionGPXcont();
    DString text_;
};

// The element that the names from `parts[first]` on lead to, starting with the node's own; null: none.
TItemXML* Busca_Item_Id(const TItemXML& node, const TPalabrasStr& parts, int first);
void GetAllStringsItem(const TItemXML& node, DString& out);  // appends its texts, one a line
