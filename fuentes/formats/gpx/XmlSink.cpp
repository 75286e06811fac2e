/*
 * Writes XML either as a stream into a file or as a tree of items, behind the same calls. The file
 * sink buffers its text and keeps the names of the open elements and a state, which tells whether
 * the start tag still lacks its end and whether an end tag gets a line of its own. Write errors
 * gather in one flag, which Finish reports. A closing mark with the document's length later lets
 * IsOurExport tell whether an export is still as it was written.
 */
#include "formats/gpx/XmlSink.h"

#include "files/archives/Zip.h"
#include "files/markup/TGestorXML.h"
#include "formats/FileWork.h"
#include "formats/gpx/KeptGpx.h"

// The last line tells how long the document is before it. Who adds something makes that untrue.
static constexpr std::string_view kMark = "<!-- VarnoGPS ", kMarkEnd = " -->";

void XmlSink::Text(const char* name, const char* text) {
    TItemXML item(name);
    item.Value = text;
    Item(item);
}

// Attributes go first, since the first child ends the start tag. The element stays open for more,
// and its own text isn't written.
void XmlSink::OpenLike(const TItemXML& item) {
    Open(item.Nombre);
    for (int i = 0; i < item.Numero(); i++)
        if (item[i].IsAttribute) Attribute(item[i].Nombre, item[i].Value.View());
    for (int i = 0; i < item.Numero(); i++)
        if (!item[i].IsAttribute) Item(item[i]);
}

// With names in `open`, the sink goes on inside elements that were begun elsewhere: it writes no
// XML declaration, but Finish writes their end tags.
XmlFileSink::XmlFileSink(TFicheroZKV& file, std::vector<std::string_view> open)
    : file_(file), open_(std::move(open)) {
    if (open_.empty()) text_ << R"(<?xml version="1.0" encoding="UTF-8" standalone="no"?>)" << kLineEnd;
}

void XmlFileSink::Indent() { text_.Resize(text_.Size() + 2 * open_.size()); }

void XmlFileSink::BeginChild() {
    if (state_ == InStartTag) text_ << ">\r\n";
    state_ = BetweenChildren;
}

// Only a view of the name is kept, so its characters must live until Close has written the end
// tag.
void XmlFileSink::Open(const char* name) {
    BeginChild();
    Indent();
    text_ << '<' << open_.emplace_back(name);
    state_ = InStartTag;
}

void XmlFileSink::Attribute(const char* name, std::string_view value) {
    text_ << ' ' << name << "=\"" << value << '"';
}

// The piece goes out as it is, so it must be escaped already. Further pieces simply follow, and
// Close won't indent after them, as blanks would become part of the text.
void XmlFileSink::Content(std::string_view piece) {
    if (std::exchange(state_, InContent) == InStartTag) text_ << '>';
    ok_ &= (text_ << piece).WriteWhenFull(file_);
}

// The name leaves the stack before the indentation, which puts the end tag in line with its start
// tag.
void XmlFileSink::Close() {
    const std::string_view name = open_.back();
    open_.pop_back();
    if (state_ == BetweenChildren) Indent();
    if (std::exchange(state_, BetweenChildren) == InStartTag)
        text_ << "/>\r\n";
    else
        text_ << "</" << name << ">\r\n";
    ok_ &= text_.WriteWhenFull(file_);
}

// The item is written straight to the file, so the buffered text must go out first to keep the
// order.
void XmlFileSink::Item(const TItemXML& item) {
    BeginChild();
    ok_ &= text_.WriteTo(file_) && TGestorXML().GuardaItem(file_, item, int(open_.size()));
}

void XmlFileSink::Raw(std::string_view xml) {
    BeginChild();
    Indent();
    ok_ &= (text_ << xml << kLineEnd).WriteWhenFull(file_);
}

bool XmlFileSink::Finish() {
    while (!open_.empty()) Close();
    return text_.WriteTo(file_) && ok_;
}

// Finish has emptied the buffer, so the file's position is the document's length.
bool XmlFileSink::FinishOurs() {
    return Finish() && (text_ << kMark << file_.PosActual64() << kMarkEnd << kLineEnd).WriteTo(file_);
}

bool IsOurExport(const TStringNomFitx& file) {
    constexpr long long kLongestMark = 64;
    const bool zipped = file.es_extension("KMZ");
    if (!zipped && !file.es_extension("KML") && !file.es_extension("TCX") && !file.es_extension("CRS"))
        return false;
    TStringNomFitx document = file;
    if (zipped) {
        VectorS<DString> entries;
        GetListaZip(file, entries);
        if (entries.Numero() != 1) return false;  // pictures
        document = DString(file) << "!/" << entries[0];
    }
    TFicheroZKV in;
    if (!in.Abre(document, kReadText)) return false;
    const long long start = std::max(in.FileSize64() - kLongestMark, 0LL);
    std::string end(size_t(in.FileSize64() - start), '\0');
    if (!in.LeeBytesPos(start, end.data(), std::ssize(end))) return false;
    // The number must equal the mark's own offset. In a file of 1224 bytes the tail starts at
    // 1160; a mark at 40 in it lies at 1200 and must say 1200. Ten bytes inserted before it would
    // move it to 1210.
    const size_t mark = end.rfind(kMark);
    return mark != end.npos && ParseInt(std::string_view(end).substr(mark + kMark.size())) ==
                                   start + static_cast<long long>(mark);
}

void XmlTreeSink::Attribute(const char* name, std::string_view value) {
    open_.back()->AddStr(name, ToText(value), true);
}

// The text is turned into items here, where the file sink copies it as it stands.
void XmlTreeSink::Raw(std::string_view xml) { AddXml(*open_.back(), ToText(xml)); }
