/*
 * Reads a page into a tree and walks it depth first, appending text and backslash codes to
 * content_. An element's opening codes come first, then those of its attributes, its children, its
 * own value, and at last the codes that end them. The end of a block such as LI writes no break:
 * lineEnds_ notes that one is due, and the next element or text writes it, so nested blocks leave
 * no empty lines. ParseImg turns picture names into full paths when a file is loaded;
 * ParseImgToBinayFile knows them by that folder, and so needs the same file.
 */
#include "elements/richtext/TVarnoRichTextFormatParser.h"

#include <set>

#include "elements/richtext/RichTextCodes.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/markup/TGestorXML.h"

namespace {

constexpr std::string_view kImageCode = "image:";

struct Element {
    const char *name, *opening, *closing;
    int sizeSteps = 0;
    bool ownLines = false;
};
constexpr Element kElements[] = {
    {"H1", "", "\\n;", 25, true}, {"H2", "", "\\n;", 20, true}, {"H3", "", "\\n;", 15, true},
    {"H4", "", "\\n;", 10, true}, {"H5", "", "\\n;", 5, true},  {"H6", "", "\\n;", 3, true},
    {"B", "\\b;", "\\-b;"},       {"STRONG", "\\b;", "\\-b;"},  {"I", "\\i;", "\\-i;"},
    {"EM", "\\i;", "\\-i;"},      {"U", "\\u;", "\\-u;"},       {"P", "\\n;", "\\n;"},
    {"BR", "\\n;", ""},           {"TD", "", "\\t;"},           {"TH", "", "\\t;"}};
constexpr Element kOtherElement = {"", "", ""}, kBlock = {"", "", "", 0, true};
constexpr const char* kBlocks[] = {"LI",  "UL", "OL",    "DL",  "DT",        "DD",
                                   "DIV", "TR", "TABLE", "PRE", "BLOCKQUOTE"};

// A name in neither list gets an element without codes, so that its text and children still come
// through.
const Element& ElementNamed(const DString& name) {
    for (const Element& element : kElements)
        if (name.Strcmpi(element.name) == 0) return element;
    for (const char* block : kBlocks)
        if (name.Strcmpi(block) == 0) return kBlock;
    return kOtherElement;
}

// What follows a semicolon would be text, or another code.
DString InCode(const DString& value) {
    // "red;x" becomes "red".
    const int end = value.strchrs(0, ";\\");
    return end < 0 ? value : value.SubString(0, end);
}

// "+1" and "4" are both one larger than usual.
int HtmlSizeSteps(const DString& size) {
    // Below the limit of kMost, "5" is two sizes above the usual 3 and gives 6 steps, while "-1"
    // gives -3.
    constexpr int kUsual = 3, kStepsPerSize = 3, kMost = richtext::kLongestSizeStep / kStepsPerSize;
    const bool relative = size[0] == '+' || size[0] == '-';
    // Clamped while it is still a long long, so that the cast to int can't overflow. The sign has
    // been cut off before, and is applied to the number below.
    const auto number =
        static_cast<int>(std::clamp<long long>(size.SubString(relative).atoi64(), 0, 2 * kMost));
    const int sizes = !relative ? number - kUsual : size[0] == '-' ? -number : number;
    return kStepsPerSize * std::clamp(sizes, -kMost, kMost);
}

// Calls `rename` with the name of each picture; an empty answer drops the picture.
template <class Rename>
DString WithPicturesRenamed(const DString& markup, Rename rename) {
    DString result("", -1, markup.OwnCodepage());
    richtext::Walk(
        markup.View(), [&](std::string_view text) { richtext::AppendText(result, text); },
        [&](std::string_view code) {
            // With "image:a.png|40|30" the name is "a.png", and "|40|30" is put behind the new
            // name unchanged.
            if (code.starts_with(kImageCode)) {
                code.remove_prefix(kImageCode.size());
                const std::string_view name = code.substr(0, code.find('|'));
                const DString renamed = rename(name);
                // Nothing has been written yet, so the picture's sizes and alignment go with it.
                if (!renamed.strlen()) return;
                code.remove_prefix(name.size());
                result << "\\image:" << renamed;
            } else {
                result << '\\';
            }
            result.Anyade(code.data(), code.size()) << ';';
        });
    return result;
}

}  // namespace

TVarnoRichTextFormatParser::TVarnoRichTextFormatParser(const TStringNomFitx& file) {
    if (file.es_extension("txt")) {
        richtext::ReadTextFile(file, content_, error_);
    } else if (file.es_extension("htm") || file.es_extension("html") || file.es_extension("xhtml")) {
        TFicheroZKV source;  // the page itself tells what it is written in
        if (source.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text)) source.Lee_Todo_Str(content_);
        ParseXHtml(false);
    }
    if (richtext::IsRich(content_)) ParseImg(file);
}

// Pictures keep the names that the page gives them, as there is no file in whose folder to look.
TVarnoRichTextFormatParser::TVarnoRichTextFormatParser(const DString& html, int, int) : content_(html) {
    ParseXHtml(true);
}

void TVarnoRichTextFormatParser::ParseXHtml(bool removeTags) {
    TGestorXML reader;
    reader.MixedText = true;
    TItemXML root;
    // The root counts as an element of the page, whether or not it is <html>.
    parsed_ = reader.Lee_Str(content_, root, error_);
    // content_ is the source up to here. From now on it is the result, to which ParseXmlItem
    // appends behind the marker.
    if (parsed_) {
        content_ = DString(richtext::kMarker);
        ParseXmlItem(root);
    } else if (removeTags) {
        Remove_HTML_Tags_Str(content_);
    } else {
        content_ = error_;
    }
}

void TVarnoRichTextFormatParser::StartLine() {
    if (!atLineStart_) content_ << "\\n;";
    atLineStart_ = true;
    lineEnds_ = false;
}

// Writes its break even at the start of a line, unlike StartLine: two P elements with "a" and "b"
// give "\n;a\n;\n;b", with an empty line between them.
void TVarnoRichTextFormatParser::AddCodes(const char* codes) {
    content_ << codes;
    if (DString(codes).strstr("\\n;") >= 0) atLineStart_ = true, lineEnds_ = false;
}

void TVarnoRichTextFormatParser::ParseXmlItem(const TItemXML& item) {
    if (item.Nombre.Strcmpi("SCRIPT") == 0 || item.Nombre.Strcmpi("STYLE") == 0) return;
    if (item.Nombre.Strcmpi("TITLE") == 0) return void(title_ = item.Value);
    const Element& element = ElementNamed(item.Nombre);
    if (element.ownLines || lineEnds_) StartLine();
    HtmlAttributes attributes;
    attributes.image = item.Nombre.Strcmpi("IMG") == 0;
    DString closing;
    richtext::AppendSizeSteps(content_, element.sizeSteps);
    AddCodes(element.opening);

    int child = 0;
    // Relies on the attributes standing before the child elements; the second loop takes up where
    // this one stops.
    for (; child < item.Numero() && item[child].IsAttribute; child++)
        ParseXmlAttribute(item[child], closing, attributes);
    // Only now are all attributes known: the width may come after the source.
    if (attributes.image) AddImage(attributes);
    for (; child < item.Numero(); child++) ParseXmlItem(item[child]);
    if (item.Value.strlen()) {
        if (lineEnds_) StartLine();
        richtext::AppendText(content_, item.Value.View());
        atLineStart_ = false;
    }

    // Undone in reverse order: the attributes' codes were written after the element's own.
    content_ << closing;
    richtext::AppendSizeSteps(content_, -element.sizeSteps);
    AddCodes(element.closing);
    // Two LI elements with "a" and "b" give "a\n;b". The break is written by the second one, and
    // none follows "b" unless something else comes.
    if (element.ownLines) lineEnds_ = !atLineStart_;  // when something follows
}

// Writes the opening code at once and puts its counterpart at the front of `closing`. A colour
// followed by a size is thus closed as "\fontsize:reset;\color:reset;".
void TVarnoRichTextFormatParser::ParseXmlAttribute(const TItemXML& attribute, DString& closing,
                                                   HtmlAttributes& element) {
    const DString& value = attribute.Value;
    const auto is = [&](const char* name) { return attribute.Nombre.Strcmpi(name) == 0; };
    const auto size = [&](int steps) {
        richtext::AppendSizeSteps(content_, steps);
        if (steps) closing.Inserta("\\fontsize:reset;", 0);
    };
    // A picture's attributes write nothing here; AddImage needs them together.
    if (element.image) {
        if (is("SRC")) element.source = value;
        if (is("WIDTH")) element.width = std::min(value.atoi(), richtext::kLargestPicture);
        if (is("HEIGHT")) element.height = std::min(value.atoi(), richtext::kLargestPicture);
        if (is("ALIGN")) element.left = value.Strcmpi("LEFT") == 0;
    } else if (is("COLOR") || is("BACKGROUND")) {
        const char* code = is("COLOR") ? "\\color:" : "\\bgcolor:";
        content_ << code << InCode(value) << ';';
        closing.Inserta(DString(code) << "reset;", 0);
    } else if (is("ALIGN")) {
        for (const char* alignment : {"center", "right", "left", "justify"}) {
            if (value.Strcmpi(alignment) != 0) continue;
            content_ << '\\' << alignment << ';';
            closing.Inserta("\\left;", 0);
        }
    } else if (is("SIZE")) {
        size(HtmlSizeSteps(value));
    } else if (is("DATA-SIZE")) {  // from the program's own editor: see RichPage.h
        // Given in steps already, so without the factor three of SIZE.
        constexpr int kMost = 4 * richtext::kLongestSizeStep;
        size(std::clamp(value.atoi(), -kMost, kMost));
    }
}

void TVarnoRichTextFormatParser::AddImage(const HtmlAttributes& image) {
    atLineStart_ = false;
    content_ << "\\image:";
    DString source = image.source;
    // Before the check and the writing, as a backslash in the content would begin another code.
    source.Sustituye('\\', '/');
    if (richtext::IsPictureName(source.View())) {
        // One of the two alone doesn't count. The places are fixed: "a.png|40|30|left" with sizes,
        // and "a.png|||left" without.
        const bool sized = image.width > 0 && image.height > 0;
        content_ << source;
        if (sized) content_ << '|' << image.width << '|' << image.height;
        if (image.left) content_ << (sized ? "|left" : "|||left");
    }
    content_ << ';';
}

void TVarnoRichTextFormatParser::ParseImg(const TStringNomFitx& file) {
    const DString folder = file.npath();
    // A name that leads out of the folder gets an empty answer, and so the picture is dropped.
    content_ = WithPicturesRenamed(content_, [&](std::string_view name) {
        TStringNomFitx inside;
        return JoinAddressInside(folder, name, inside) ? inside : DString();
    });
}

void TVarnoRichTextFormatParser::ParseImgToBinayFile(const TStringNomFitx& file,
                                                     VectorS<TStringNomFitx>& pictures) {
    if (!richtext::IsRich(content_)) return;
    // With the slash, "/a/bc/x.png" isn't taken for a picture of the folder "/a/b".
    const DString folder = file.npath() << '/';
    // Holds views into content_, which is replaced only when the whole result has been built.
    std::set<std::string_view> listed;
    content_ = WithPicturesRenamed(content_, [&](std::string_view name) -> DString {
        const TStringNomFitx path(name.data(), static_cast<int>(name.size()));
        // Names without the folder stay as they are and aren't listed, so a second call changes
        // nothing.
        if (!name.starts_with(folder.View())) return path;
        if (listed.insert(name).second) pictures.Anyade(path);
        TStringNomFitx packed(path.nom_fitx_ext());
        if (!packed.es_extension("jpg") && !packed.es_extension("jpeg")) packed.Cambia_Ext("vbmp");
        return packed;
    });
}

void TVarnoRichTextFormatParser::ToUTF8WithBom() {
    // Converted first: the three bytes are UTF-8 already, and would be converted along with the
    // text.
    constexpr int kUtf8 = 65001;
    content_.ChangeCodepage(kUtf8);
    content_.Inserta("\xEF\xBB\xBF", 0);
}
