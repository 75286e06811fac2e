#pragma once
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/colours/TColorIG.h"

// A page as the editor and the viewer hold it: lines of runs, each in one style. Texts are UTF-8.
//
// A page's file is rich-text markup, HTML or plain text, and what is saved reads back the same. HTML has no
// way of its own to give the reader any size, so the attribute data-size stands beside what browsers need.
// HTML that isn't well-formed is mended.
struct RichPage {
    static constexpr int kBaseSize = 16;  // of the letters, in pixels
    static constexpr int kLargestSize = 200;

    enum class Kind { Markup, Html, Text };
    enum class Alignment { Left, Center, Right, Justify };

    struct Style {
        bool bold = false, italic = false, underline = false;
        int size = kBaseSize;
        std::optional<TColorIG> colour, background;
        bool operator==(const Style&) const = default;
    };
    struct Picture {
        std::string name;           // in the page's folder or below
        int width = 0, height = 0;  // 0: its own
        bool left = false;          // the text flows beside it
        bool operator==(const Picture&) const = default;
    };
    struct Run {
        Style style;
        std::string text;
        std::optional<Picture> picture;  // in the place of a text
        bool operator==(const Run&) const = default;
    };
    struct Line {
        Alignment alignment = Alignment::Left;
        std::vector<Run> runs;
        void Add(const Style& style, std::string_view text);  // joins it to a last run of that style
        bool operator==(const Line&) const = default;
    };

    std::vector<Line> lines{1};
    Kind kind = Kind::Markup;
    std::string title = "";  // of HTML, where windows and lists of pages show it
    bool lossy = false;      // its file holds what saving would drop, such as tables or links

    static RichPage FromMarkup(std::string_view markup);
    static RichPage FromText(std::string_view text);
    DString ToMarkup() const { return Markup(lines); }
    static DString Markup(std::span<const Line> lines);
    DString ToHtml() const;
    DString ToText() const;

    // An empty file is an empty page of the kind that its extension tells.
    bool Load(const TStringNomFitx& file, DString& error);
    bool Save(const TStringNomFitx& file, DString& error) const;
};
