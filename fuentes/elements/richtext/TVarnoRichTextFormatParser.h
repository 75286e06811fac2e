#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TItemXML;

// Turns a page of well-formed HTML into rich text, and prepares it for a device.
//
// Headings, paragraphs, lines, bold, italics, underlining, colours, sizes, alignment and pictures count, and
// items of lists and rows of tables have their own lines; of all other elements only the text. Pictures are
// taken from the page's folder and below, never from elsewhere. Any thread.
class TVarnoRichTextFormatParser {
public:
    // "htm", "html" and "xhtml" are converted, "txt" is taken as it is, and others give nothing. The names of
    // pictures begin with the file's folder. When HTML can't be read, the content is the reason.
    explicit TVarnoRichTextFormatParser(const TStringNomFitx& file);
    // HTML in memory. When it can't be read, the content is the text without its tags.
    TVarnoRichTextFormatParser(const DString& html, int, int);

    bool Parsed() const { return parsed_; }  // it was HTML, and well-formed
    const DString& Error() const { return error_; }
    const DString& Title() const { return title_; }  // no part of the content
    const char* Content() const { return content_; }
    int ContentLenght() const { return content_.strlen(); }

    // Appends the page's pictures to the list, each once. The content then names them as a package holds
    // them: without folder, and as "vbmp" unless they are JPEG.
    void ParseImgToBinayFile(const TStringNomFitx& file, VectorS<TStringNomFitx>& pictures);
    void ToUTF8WithBom();
    DString& txtContent_Add(const char* text) { return content_ << text; }

private:
    struct HtmlAttributes {
        bool image = false;
        DString source;
        int width = 0, height = 0;
        bool left = false;
    };

    void ParseXHtml(bool removeTags);
    void ParseImg(const TStringNomFitx& file);
    void ParseXmlItem(const TItemXML& item);
    void ParseXmlAttribute(const TItemXML& attribute, DString& closing, HtmlAttributes& element);
    void AddImage(const HtmlAttributes& image);
    void StartLine();
    void AddCodes(const char* codes);

    bool parsed_ = false, atLineStart_ = true, lineEnds_ = false;
    DString error_, title_, content_;
};
