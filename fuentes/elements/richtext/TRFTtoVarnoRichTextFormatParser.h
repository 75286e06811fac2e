#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "geo/colours/TColorIG.h"

// Turns RTF, as an edit control writes it, into simple HTML or into rich-text codes (without the marker).
//
// Paragraphs, bold, italics, underlining, sizes and colours count. Each embedded picture is replaced by the
// next of the files that the caller names; all other groups are dropped, however deep.
class TRFTtoVarnoRichTextFormatParser {
public:
    DString rtf;
    VectorS<TStringNomFitx> images;
    bool html = true;
    DString output;  // Transform appends
    DString error;

    bool Transform();

private:
    enum class Token { Error, Group, ControlWord, Text };
    struct TTag {
        DString text, name;
    };

    Token LeeToken(std::string_view& rest, std::string_view& token);
    void LeeBlok(std::string_view group);
    void ReadColours(std::string_view rest);
    void LeeRTFtag(std::string_view word);
    void AddText(std::string_view text);
    void SetFont(int size, int colour);
    void OpenPar();
    void PushTag(const DString& tag);
    void PopTag(const DString& tag);
    void PopAllTags();
    void RePushTags();
    void PushTagFont();
    DString ColourText() const;  // "" for the automatic one

    static constexpr int kUsual = -1;
    std::string letter_;  // the token, when the text has but its number
    int nextImage_ = 0;
    bool paragraphOpen_ = false;
    std::vector<TColorIG> colours_;
    std::vector<TTag> open_, reopen_;
    int colour_ = kUsual, size_ = kUsual, baseSize_ = 0;  // sizes in half points
};

DString GetTagStr(const DString& tag);  // "font" of "<font size=...>" and of "</font>"
DString CreaTagCierre(const DString& name);

// The way back, for codes behind the first character: sizes become "\fsN " in half points, and colours "\cfN
// ".
void Parse_fontSize_vRTF(DString& text, int baseSize);
DString Parse_Colors_vRTF(DString& text);  // answers the colour table; "" without colours
