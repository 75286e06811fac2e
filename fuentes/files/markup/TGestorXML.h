#pragma once
#include "base/TStringNomFitx.h"
#include "files/markup/TItemXML.h"

class TFicheroZKV;
class TMonitorProc;

// Reads and writes XML, as a tree of TItemXML or, for large files, through callbacks.
//
// Reading: the root takes the name of the document's element. Attributes come first, then
// the elements in their order. Blank text between elements is dropped. All texts arrive in
// UTF-8, whatever the file is written in. Nothing outside the document is ever fetched, and
// documents that unfold into masses of text or nest deeper than 256 levels are refused.
// A false result leaves the reason, with line and column, in the error text.
//
// Writing: one element a line, two blanks a level, attributes before elements, lines
// end CR LF. What is written reads back the same.
class TGestorXML {
public:
    bool Header = true;      // write the declaration into open files and texts; a new file always has it
    bool MixedText = false;  // text before a child becomes an unnamed child there; what follows the last
                             // is the element's text

    bool DropPrefix = false;  // of the document's element, from the names of all: "ns0:gpx" is "gpx"
    bool KeepCut = false;     // the root holds what there is of a document that ends early
    bool Ended = false;       // after a false result: what is wrong follows a whole document

    bool Lee(const TStringNomFitx& name, TItemXML& root, DString& error, TMonitorProc* = nullptr);
    bool Lee(TFicheroZKV& file, TItemXML& root, DString& error, TMonitorProc* = nullptr);
    bool Lee_Str(const DString& text, TItemXML& root, DString& error, TMonitorProc* = nullptr);

    // The next element of an open file, which then stands right behind it. An item with a
    // name wants an element of that name.
    bool LeeItem(TFicheroZKV& file, TItemXML& item, DString& error, TMonitorProc* = nullptr);

    // Into an open file the answer is always true: closing it tells. Guarda_aStr replaces the text.
    bool Guarda(const TStringNomFitx& name, const TItemXML& root, DString& error, TMonitorProc* = nullptr);
    bool Guarda(TFicheroZKV& file, const TItemXML& root, DString& error, TMonitorProc* = nullptr);
    bool Guarda_aStr(DString& text, const TItemXML& root, DString& error);
    bool GuardaItem(TFicheroZKV& file, const TItemXML& item, int level);

    // Callbacks, so that a file of any size needs little memory.
    //
    // EvNewItem: at each start tag; its answer is the item's object, or null.
    // EvNewProp: each attribute (positions -1) and each finished child of an item with an
    //   object. start and end are the child's place in the file. consumed arrives true: the
    //   child is dropped; set to false, it joins its parent (attributes are never kept).
    // EvEndItem: a finished item with an object inside one without; the item is then dropped.
    // EvNewText: each piece of text in an item with an object; true: the item doesn't keep it.
    // All other items join their parent.
    void* User = nullptr;
    void* (*EvNewItem)(void* user, void* parentObject, const TItemXML& tag) = nullptr;
    int (*EvNewProp)(void* user, void* obj, TItemXML& property, bool& consumed, long long start,
                     long long end) = nullptr;
    void (*EvEndItem)(void* user, void* obj) = nullptr;
    bool (*EvNewText)(void* user, void* obj, std::string_view text) = nullptr;
};

// Take the HTML tags out of a text, in place; what stands between them stays.
void Remove_HTML_Tags(TItemXML&);  // out of all its texts
void Remove_HTML_Tags_Str(DString&);
