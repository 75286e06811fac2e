/*
 * Converts a page between lines of runs and markup, HTML or plain text, and loads and saves its
 * file. Reading ends in MarkupReader, which keeps a current style and alignment and fills the page
 * piece by piece; HTML first passes through TVarnoRichTextFormatParser, and through MendedHtml if
 * that fails. In writing, Markup gives the changes from run to run, while ToHtml gives each run
 * its full style. Load sets the kind, by which Save chooses the form.
 */
#include "elements/richtext/RichPage.h"

#include "elements/richtext/MendedHtml.h"
#include "elements/richtext/RichTextCodes.h"
#include "elements/richtext/TVarnoRichTextFormatParser.h"
#include "files/TFicheroZKV.h"

namespace {

using Style = RichPage::Style;
// In the order of RichPage::Alignment, as the index is cast to it and back.
constexpr const char* kAlignments[] = {"left", "center", "right", "justify"};

DString Text(std::string_view text) { return DString(text.data(), static_cast<int>(text.size())); }

DString Hexadecimal(const TColorIG& colour) {
    return DString().Dsprintf("#%02X%02X%02X", colour.Red(), colour.Green(), colour.Blue());
}

// Follows the codes as the text engine does.
class MarkupReader {
public:
    // Starts with one empty line, so that lines.back() is valid from the first code on.
    RichPage page;

    void AddText(std::string_view text) {
        // A line feed ends the line and a carriage return is just dropped: "a\r\nb" gives "a",
        // then an empty stretch before the line feed, then "b" on the second line.
        for (size_t end; !text.empty(); text.remove_prefix(std::min(end + 1, text.size()))) {
            end = std::min(text.find_first_of("\r\n"), text.size());
            if (end) Line().Add(style_, text.substr(0, end));
            if (end < text.size() && text[end] == '\n') page.lines.emplace_back();
        }
    }

    void AddCode(std::string_view code) {
        const size_t colon = code.find(':');
        if (colon != code.npos) return AddSetting(code.substr(0, colon), code.substr(colon + 1));
        // "-b" gives on = false and the name "b". The codes n, t and the alignments are compared
        // whole, so a minus before them matches nothing. Unknown codes, the marker among them,
        // change nothing.
        const bool on = !code.starts_with('-');
        const std::string_view name = code.substr(!on);
        if (name == "b") style_.bold = on;
        if (name == "i") style_.italic = on;
        if (name == "u") style_.underline = on;
        if (code == "n") AddText("\n");
        if (code == "t") AddText("\t");
        if (const auto found = std::ranges::find(kAlignments, code); found != std::end(kAlignments))
            alignment_ = RichPage::Alignment(found - kAlignments);
    }

private:
    // A line is aligned as its first letter says.
    RichPage::Line& Line() {
        // Once the line has a run, a new alignment waits for the next line.
        if (page.lines.back().runs.empty()) page.lines.back().alignment = alignment_;
        return page.lines.back();
    }

    void AddSetting(std::string_view name, std::string_view value) {
        if (name == "color") style_.colour = Colour(value);
        if (name == "bgcolor") style_.background = Colour(value);
        if (name == "fontsize") SetSize(value);
        if (name == "image") AddPicture(value);
    }

    static std::optional<TColorIG> Colour(std::string_view value) {
        // No value means the colour that the surroundings give, which Markup writes as "reset".
        if (value == "reset") return {};
        TColorIG colour;
        colour.DecodeFromString(Text(value));
        // Hexadecimal writes no alpha, so one kept here would be lost on saving, and the page
        // would not compare equal when read back.
        colour.SetAlpha(0);
        return colour;
    }

    void SetSize(std::string_view value) {
        // For relative sizes each character of the value is one pixel: from 16, "+++" leads to 19
        // and "--" to 14, while "24" is taken as it is. Results of 0 or less leave the size alone,
        // larger ones stop at kLargestSize.
        const int steps = static_cast<int>(std::min<size_t>(value.size(), RichPage::kLargestSize));
        const int size = value == "reset"         ? RichPage::kBaseSize
                         : value.starts_with('+') ? style_.size + steps
                         : value.starts_with('-') ? style_.size - steps
                                                  : Text(value).atoi();
        if (size > 0) style_.size = std::min(size, RichPage::kLargestSize);
    }

    void AddPicture(std::string_view value) {
        // The value is "name|width|height|left", for instance "map.png|200|100|left".
        const TPalabrasStr fields(static_cast<const DString&>(Text(value)), "|", -1, true);
        const auto pixels = [&](int field) {
            return std::clamp(DString(fields[field]).atoi(), 0, richtext::kLargestPicture);
        };
        const RichPage::Picture picture{fields[0], pixels(1), pixels(2),
                                        std::string_view(fields[3]) == "left"};
        // A picture whose name leads out of the page's folder is left out, and reading goes on.
        if (richtext::IsPictureName(picture.name)) Line().runs.push_back({{}, {}, picture});
    }

    Style style_;
    RichPage::Alignment alignment_ = RichPage::Alignment::Left;
};

// From bold to plain red it writes "\-b;\color:#FF0000;". Equal styles write nothing.
void AppendChange(DString& markup, const Style& from, const Style& to) {
    const auto toggle = [&](bool Style::*flag, char code) {
        if (from.*flag != to.*flag) markup << (to.*flag ? "\\" : "\\-") << code << ';';
    };
    const auto colour = [&](std::optional<TColorIG> Style::*which, const char* code) {
        if (from.*which != to.*which)
            markup << code << (to.*which ? Hexadecimal(*(to.*which)) : DString("reset")) << ';';
    };
    toggle(&Style::bold, 'b');
    toggle(&Style::italic, 'i');
    toggle(&Style::underline, 'u');
    colour(&Style::colour, "\\color:");
    colour(&Style::background, "\\bgcolor:");
    richtext::AppendSizeSteps(markup, to.size - from.size);  // in steps: a device has a base size of its own
}

void AppendEscaped(DString& html, std::string_view text) {
    for (const char c : text) {
        const char* entity = c == '&'   ? "&amp;"
                             : c == '<' ? "&lt;"
                             : c == '>' ? "&gt;"
                             : c == '"' ? "&quot;"
                                        : nullptr;
        // Control characters other than the tab are dropped, as XML 1.0 forbids nearly all of
        // them. The cast keeps the bytes of UTF-8 letters, which are negative where char is
        // signed.
        if (entity)
            html << entity;
        else if (static_cast<unsigned char>(c) >= ' ' || c == '\t')
            html << c;
    }
}

void AppendPicture(DString& html, const RichPage::Picture& picture) {
    html << "<img src=\"";
    AppendEscaped(html, picture.name);
    html << '"';
    // With a 0 in either, the picture is shown in its own size and no attribute is written.
    if (picture.width > 0 && picture.height > 0)
        html << " width=\"" << picture.width << "\" height=\"" << picture.height << '"';
    html << (picture.left ? " align=\"left\"/>" : "/>");
}

// Each run is an element of its own, so that no blank of it counts as the space between elements.
void AppendRun(DString& html, const RichPage::Run& run) {
    if (run.picture) return AppendPicture(html, *run.picture);
    const Style& style = run.style;
    DString css;
    html << "<font";
    if (style.colour) html << " color=\"" << Hexadecimal(*style.colour) << '"';
    // Browsers know no such attribute of `font`, so the style says it again for them.
    if (style.background) {
        html << " background=\"" << Hexadecimal(*style.background) << '"';
        css << "background-color:" << Hexadecimal(*style.background) << ';';
    }
    // Size 20 gives data-size="4" and font-size:20px, size 12 gives data-size="-4".
    if (style.size != RichPage::kBaseSize) {
        html << " data-size=\"" << style.size - RichPage::kBaseSize << '"';
        css << "font-size:" << style.size << "px;";
    }
    if (css.strlen()) html << " style=\"" << css << '"';
    html << '>' << (style.bold ? "<b>" : "") << (style.italic ? "<i>" : "") << (style.underline ? "<u>" : "");
    AppendEscaped(html, run.text);
    // Closed in reverse order, or the page would not be well-formed.
    html << (style.underline ? "</u>" : "") << (style.italic ? "</i>" : "") << (style.bold ? "</b>" : "")
         << "</font>";
}

// Takes a copy, since it changes the text to lower case.
bool HasTablesOrLinks(DString html) {
    html.A_Minusculas();
    return html.strstr("<table") >= 0 || html.strstr("href=") >= 0;
}

}  // namespace

void RichPage::Line::Add(const Style& style, std::string_view text) {
    // No run is made for an empty text: MarkupReader takes a line without runs as one where
    // nothing has been shown yet.
    if (text.empty()) return;
    // The picture must be asked for: its run has the default style, and plain text behind it would
    // otherwise be joined to it and lost.
    if (runs.empty() || runs.back().picture || runs.back().style != style) runs.push_back({style, {}, {}});
    runs.back().text += text;
}

RichPage RichPage::FromMarkup(std::string_view markup) {
    MarkupReader reader;
    richtext::Walk(
        markup, [&](std::string_view text) { reader.AddText(text); },
        [&](std::string_view code) { reader.AddCode(code); });
    return std::move(reader.page);
}

RichPage RichPage::FromText(std::string_view text) {
    MarkupReader reader;
    reader.AddText(text);
    reader.page.kind = Kind::Text;
    return std::move(reader.page);
}

// Each call starts from the default style and alignment, so any stretch of lines, such as a block
// of PagePainter, is complete in itself.
DString RichPage::Markup(std::span<const Line> lines) {
    DString markup = richtext::kMarker;
    Style style;
    Alignment alignment = Alignment::Left;
    for (const Line& line : lines) {
        if (&line != lines.data()) markup << "\\n;";
        // `alignment` holds what the markup last said. Empty lines are passed over, because
        // MarkupReader applies an alignment with the first run of a line.
        if (!line.runs.empty() && std::exchange(alignment, line.alignment) != line.alignment)
            markup << '\\' << kAlignments[int(alignment)] << ';';
        for (const Run& run : line.runs) {
            if (const auto& picture = run.picture) {
                markup << "\\image:" << picture->name.c_str() << '|' << picture->width << '|'
                       << picture->height << (picture->left ? "|left;" : ";");
            } else {
                AppendChange(markup, std::exchange(style, run.style), run.style);
                DString text;
                // Backslashes are doubled before tabs become codes; the other way round, the
                // backslash of "\t;" would be doubled too and shown as text.
                richtext::AppendText(text, run.text);
                text.Sustituye("\t", "\\t;");
                markup << text;
            }
        }
    }
    return markup;
}

DString RichPage::ToHtml() const {
    DString html = "<html>\n<head><meta charset=\"UTF-8\"/>";
    if (!title.empty()) {
        html << "<title>";
        AppendEscaped(html, title);
        html << "</title>";
    }
    html << "</head>\n<body>\n";
    for (const Line& line : lines) {
        html << "<div";
        if (line.alignment != Alignment::Left) html << " align=\"" << kAlignments[int(line.alignment)] << '"';
        // Browsers would otherwise show several blanks as one.
        html << " style=\"white-space:pre-wrap\">";
        for (const Run& run : line.runs) AppendRun(html, run);
        // Breaks stand between lines: three lines have two.
        html << (&line == &lines.back() ? "" : "<br/>") << "</div>\n";
    }
    return html << "</body>\n</html>\n";
}

DString RichPage::ToText() const {
    DString text;
    for (const Line& line : lines) {
        if (&line != lines.data()) text << '\n';
        // A picture's run has an empty text and so leaves nothing here.
        for (const Run& run : line.runs) text << run.text.c_str();
    }
    return text;
}

bool RichPage::Load(const TStringNomFitx& file, DString& error) {
    DString text;
    // On failure the page stays as it was.
    if (!richtext::ReadTextFile(file, text, error)) return false;
    const bool html = file.es_extension("htm") || file.es_extension("html") || file.es_extension("xhtml");
    // The marker goes before the extension: markup in a file named .html is still read as markup.
    if (text.View().starts_with("\\varnorichtext")) {
        *this = FromMarkup(text.View());
    } else if (!html) {
        *this = FromText(text.View());
    } else if (text.View().find_first_not_of(" \t\r\n") == std::string_view::npos) {
        *this = {.kind = Kind::Html};
    } else {
        // The text is UTF-8 by now, whatever its declaration says.
        if (const int end = text.strstr("?>"); text.strncmp("<?xml") == 0 && end > 0)
            text.SkipFirsts(end + 2);
        TVarnoRichTextFormatParser parser(text, -1, -1);
        const bool wellFormed = parser.Parsed();
        // Mending is the second try, so a well-formed page reaches the parser unaltered. If that
        // fails as well, what the parser holds is taken as plain text.
        if (!wellFormed) parser = TVarnoRichTextFormatParser(MendedHtml(text), -1, -1);
        *this = parser.Parsed() ? FromMarkup(parser.Content()) : FromText(parser.Content());
        // These come last, since the assignment above replaces the whole page, its kind, title and
        // lossy included.
        kind = Kind::Html;
        title = parser.Title().View();
        lossy = !wellFormed || HasTablesOrLinks(std::move(text));
    }
    return true;
}

bool RichPage::Save(const TStringNomFitx& file, DString& error) const {
    const DString bytes = kind == Kind::Html ? ToHtml() : kind == Kind::Text ? ToText() : ToMarkup();
    TFicheroZKV target;
    if (!target.Abre(file, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe, &error))
        return false;
    target.PonTokenBin(bytes.c_str(), bytes.strlen());
    // A failure in closing reaches the caller too, with its reason in `error`.
    return target.CierraEx(true, &error);
}
