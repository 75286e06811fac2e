#pragma once
#include <string_view>

#include "base/DString.h"

// The program's rich-text markup, for those who write it or take it apart. drawing/text/RichTextTags.h lists
// the codes.
namespace richtext {

inline constexpr char kMarker[] = "\\varnorichtext;";
inline constexpr int kLargestPicture = 4096;  // pixels
inline constexpr int kLongestSizeStep = 48;   // of one "\fontsize:" code

inline bool IsRich(const CDString& text) { return text.View().starts_with(kMarker); }

void AppendText(DString& markup, std::string_view text);  // so that it is shown as it stands
void AppendSizeSteps(DString& markup, int steps);         // larger, or smaller when negative

// Reads a file of text, whatever it is written in, as UTF-8.
bool ReadTextFile(const char* file, DString& text, DString& error);

// Whether a picture's name stays in the page's folder or below, and can stand in a code.
bool IsPictureName(std::string_view name);

// Calls `text` with each stretch of text and `code` with what stands between each backslash and its
// semicolon.
template <class Text, class Code>
void Walk(std::string_view markup, Text text, Code code) {
    while (!markup.empty()) {
        const size_t slash = markup.find('\\');
        if (slash) text(markup.substr(0, slash));
        if (slash == markup.npos) return;
        markup.remove_prefix(slash + 1);
        const bool doubled = markup.starts_with('\\');
        const size_t end = doubled ? 0 : markup.find(';');
        if (end == markup.npos) return;
        doubled ? text(markup.substr(0, 1)) : code(markup.substr(0, end));
        markup.remove_prefix(end + 1);
    }
}

}  // namespace richtext

// Marks the first web link of a plain text, underlined and blue. False: it has none. A text that is rich
// already answers true, and leaves both results as they are.
bool FlatStringToRTFwithLinks(const DString& text, DString& rich, DString& link);
