#pragma once

#include <vector>

#include "files/markup/TItemXML.h"
#include "formats/RecordText.h"

// Takes an XML document element by element, so that one writer serves a file of any size and a tree in
// memory.
//
// Names are literals. `string_view` values are numbers and the like, which need no escaping.
class XmlSink {
public:
    virtual ~XmlSink() = default;

    virtual void Open(const char* name) = 0;
    virtual void Attribute(const char* name, std::string_view value) = 0;  // right after Open
    virtual void Content(std::string_view piece) = 0;                      // of an element without children
    virtual void Close() = 0;
    virtual void Item(const TItemXML& item) = 0;  // a whole child
    virtual void Raw(std::string_view xml) = 0;   // whole children, in one line
    virtual bool Ok() const { return true; }      // false: the file takes no more

    void Value(const char* name, std::string_view value) { Open(name), Content(value), Close(); }
    void Text(const char* name, const char* text);  // any text
    void OpenLike(const TItemXML& item);  // with its attributes and children; it must outlive the element

    // An empty text to format a value in, until the next call.
    RecordText& Scratch() { return scratch_.Clear(), scratch_; }

private:
    RecordText scratch_;
};

// In the layout of TGestorXML. It begins a document, or goes on within the elements that the file has `open`.
class XmlFileSink final : public XmlSink {
public:
    explicit XmlFileSink(TFicheroZKV& file, std::vector<std::string_view> open = {});

    void Open(const char* name) override;
    void Attribute(const char* name, std::string_view value) override;
    void Content(std::string_view piece) override;
    void Close() override;
    void Item(const TItemXML& item) override;
    void Raw(std::string_view xml) override;
    bool Ok() const override { return ok_; }
    bool Finish();      // closes what is open, and writes the rest
    bool FinishOurs();  // ... and the mark by which IsOurExport knows the document

private:
    enum State { InStartTag, InContent, BetweenChildren };

    void BeginChild();
    void Indent();

    TFicheroZKV& file_;
    RecordText text_;
    std::vector<std::string_view> open_;
    State state_ = BetweenChildren;
    bool ok_ = true;
};

// This program has written all of the document, so saving what was read from it loses nothing.
bool IsOurExport(const TStringNomFitx& file);

// Fills an item.
class XmlTreeSink final : public XmlSink {
public:
    explicit XmlTreeSink(TItemXML& item) : open_{&item} {}

    void Open(const char* name) override { open_.push_back(open_.back()->NewItem(name)); }
    void Attribute(const char* name, std::string_view value) override;
    void Content(std::string_view piece) override { open_.back()->Value.Anyade(piece.data(), piece.size()); }
    void Close() override { open_.pop_back(); }
    void Item(const TItemXML& item) override { item.CloneTo(*open_.back()->NewItem("")); }
    void Raw(std::string_view xml) override;

private:
    std::vector<TItemXML*> open_;
};
