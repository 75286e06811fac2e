/*
 * Tables that turn the words of a description into members of TDataDFM, and a splitter for objects
 * written in one line. A row of the text, number, flag and word tables pairs a word with a pointer
 * to member, so the reader can walk a table and write through data.*field with no branch for each
 * key. Colours and events give a value instead, and the remaining lists are bare words whose
 * effect is decided where they are read. Nothing here holds state or changes at run time, and
 * OneLineObject hands out views into the caller's text.
 */
#pragma once
#include <string_view>
#include <vector>

#include "vcl/forms/FormDescription.h"

// The words of form descriptions. The program and the packer, which refuses a description with any other
// word, read the same tables.
//
//     object BotOk: TButton
//       Left = 10
//       Caption = 'OK'
//       OnClick = BotOkClick
//     end
//     object BotCancel: TButton { Kind = bkCancel; Left = 100 }
//
// docs/forms.md tells how to write one.
namespace dfm {

// An object's line opens with one of these. "inline" marks a place for a frame, which
// TFrame::InitWithData fills after the form's other controls are made.
inline constexpr std::string_view kKeywords[] = {"object", "inline", "inherited", "item"};

// ControlClasses.cpp makes them.
inline constexpr std::string_view kClasses[] = {
    "TLabel",          "TEdit",     "TMaskEdit",    "TMemo",        "TLabeledEdit", "TRichEdit",
    "TPopupMenu",      "TMenuItem", "TListView",    "TTreeView",    "TPageControl", "TTabSheet",
    "TButton",         "TBitBtn",   "TSpeedButton", "TCheckBox",    "TRadioButton", "TRadioGroup",
    "TCheckListBox",   "TComboBox", "TListBox",     "TStringGrid",  "TStatusBar",   "TSplitter",
    "TDateTimePicker", "TTrackBar", "TScrollBar",   "TProgressBar", "TPanel",       "TGroupBox",
    "TImageList",      "TPaintBox", "TImage",       "TToolBar",     "TCoolBar",     "TToolButton",
    "THotKey",         "TTimer",    "TScrollBox",   "TColumnPanel", "TRowPanel",    "TFieldsPanel",
    "TButtonsPanel"};

// An object that stands in one line, "object Name: TClass { Key = value; Key = value }", and needs no "end".
struct OneLineObject {
    std::string_view head;  // all of the line when it is no such object
    // Views into the line that was passed in, as head is, so that text must outlive this object.
    // Spaces at their ends stay: the BotCancel example above gives " Kind = bkCancel" and " Left =
    // 100 ", and the head keeps a space after TButton.
    std::vector<std::string_view> properties;
    bool complete = false;

    // The line must end in the closing brace itself; with a trailing space it counts as an
    // ordinary line and stays whole in head.
    explicit OneLineObject(std::string_view line) : head(line) {
        const size_t brace = line.find('{');
        complete = brace != line.npos && line.ends_with('}');
        if (!complete) return;
        head = line.substr(0, brace);
        bool quoted = false;
        for (size_t from = brace + 1, i = from; i < line.size(); ++i) {
            // A doubled quote inside a text flips this twice and so leaves it as it was: in
            // 'It''s; so' the semicolon is still inside the quotes and splits nothing.
            if (line[i] == '\'') quoted = !quoted;
            // The closing brace, being the last character, ends the last property even without a
            // semicolon before it, and is left out of the piece.
            if (i + 1 < line.size() && (quoted || line[i] != ';')) continue;
            // Drops pieces that are empty or all spaces. In "{ Left = 1; }" the search from behind
            // the semicolon first stops at the brace, which is i itself, so one property results;
            // "{}" gives none.
            if (line.find_first_not_of(' ', from) < i) properties.push_back(line.substr(from, i - from));
            from = i + 1;
        }
    }
};

// A key whose value is text. The member must be a DString, or the row doesn't compile.
struct TextKey {
    std::string_view key;
    DString TDataDFM::*field;
    bool quoted;  // else kept as written
};
inline constexpr TextKey kTexts[] = {{"Caption", &TDataDFM::Caption, true},
                                     {"Text", &TDataDFM::Text, true},
                                     {"Hint", &TDataDFM::Hint, true},
                                     {"PasswordChar", &TDataDFM::PasswordChar, false},
                                     {"PopupMenu", &TDataDFM::PopupMenu, false},
                                     {"ViewStyle", &TDataDFM::ViewStyle, false}};

// A key whose value is a whole number, stored in an int member.
struct NumberKey {
    std::string_view key;
    int TDataDFM::*field;
};
// Numbers of different kinds share this table. Places and sizes are in units of the description,
// which TRectwxDlg turns into pixels, while ColCount, Interval or ModalResult are no lengths, so
// one scale can't be applied to all rows.
inline constexpr NumberKey kNumbers[] = {{"Left", &TDataDFM::Left},
                                         {"Top", &TDataDFM::Top},
                                         {"Width", &TDataDFM::Width},
                                         {"Height", &TDataDFM::Height},
                                         {"ClientHeight", &TDataDFM::ClientHeight},
                                         {"ClientWidth", &TDataDFM::ClientWidth},
                                         {"ModalResult", &TDataDFM::ModalResult},
                                         {"Margin", &TDataDFM::Margin},
                                         {"Interval", &TDataDFM::Interval},
                                         {"Max", &TDataDFM::Max},
                                         {"NumGlyphs", &TDataDFM::NumGlyphs},
                                         {"ColCount", &TDataDFM::ColCount},
                                         {"DefaultRowHeight", &TDataDFM::DefaultRowHeight},
                                         {"FixedCols", &TDataDFM::FixedCols},
                                         {"FixedRows", &TDataDFM::FixedRows},
                                         {"ItemHeight", &TDataDFM::ItemHeight}};
// Keys without a member pointer, unlike the tables around them, so the code that reads them must
// know what each one sets. The order is left, top, right, bottom; keep it if anything goes by the
// index.
inline constexpr std::string_view kPaddings[] = {"Padding.Left", "Padding.Top", "Padding.Right",
                                                 "Padding.Bottom"};

// "True" or "False"; `exactly` is the only word that counts.
struct FlagKey {
    std::string_view key;
    bool TDataDFM::*field;
    std::string_view exactly;
};
// Visible and Enabled are watched for "False", the other four for "True". A new row must name the
// word that makes a difference for its member: with "True" in the row of Visible, "Visible =
// False" would no longer count.
inline constexpr FlagKey kFlags[] = {
    {"Visible", &TDataDFM::Visible, "False"},  {"Enabled", &TDataDFM::Enabled, "False"},
    {"Grow", &TDataDFM::Grow, "True"},         {"Behind", &TDataDFM::Behind, "True"},
    {"WordWrap", &TDataDFM::WordWrap, "True"}, {"ReadOnly", &TDataDFM::ReadOnly, "True"}};

// A key with a fixed choice of words. Key and word must both match, as a key has a row for each of
// its words: "Align = alLeft" finds the row that puts 3 into Align.
struct WordKey {
    std::string_view key, word;
    int TDataDFM::*field;
    int value;
};
// One key may lead to different members, and the word decides: "Kind = bkOK" puts 1 into
// ButtonKind, "Kind = dtkTime" puts 1 into DateKind. A bracketed style is matched as one word, so
// "[fsBold]" gives 1 and "[fsUnderline]" gives 4, but a set with both has no row. The numbers must
// agree with the code that reads the members; the Layout rows use the enumerators instead.
inline constexpr WordKey kWords[] = {{"BorderStyle", "bsNone", &TDataDFM::BorderStyle, 0},
                                     {"BorderStyle", "bsDialog", &TDataDFM::BorderStyle, 3},
                                     {"BorderStyle", "bsToolWindow", &TDataDFM::BorderStyle, 4},
                                     {"Kind", "bkOK", &TDataDFM::ButtonKind, 1},
                                     {"Kind", "bkCancel", &TDataDFM::ButtonKind, 2},
                                     {"Kind", "bkClose", &TDataDFM::ButtonKind, 6},
                                     {"Kind", "dtkTime", &TDataDFM::DateKind, 1},
                                     {"Kind", "dtkDate", &TDataDFM::DateKind, 0},
                                     {"Alignment", "taRightJustify", &TDataDFM::Alignment, 1},
                                     {"Alignment", "taCenter", &TDataDFM::Alignment, 2},
                                     {"Align", "alNone", &TDataDFM::Align, 0},
                                     {"Align", "alTop", &TDataDFM::Align, 1},
                                     {"Align", "alBottom", &TDataDFM::Align, 2},
                                     {"Align", "alLeft", &TDataDFM::Align, 3},
                                     {"Align", "alRight", &TDataDFM::Align, 4},
                                     {"Align", "alClient", &TDataDFM::Align, 5},
                                     {"Align", "alCustom", &TDataDFM::Align, 6},
                                     {"Layout", "loColumn", &TDataDFM::Layout, loColumn},
                                     {"Layout", "loRow", &TDataDFM::Layout, loRow},
                                     {"Layout", "loFields", &TDataDFM::Layout, loFields},
                                     {"Layout", "loButtons", &TDataDFM::Layout, loButtons},
                                     {"Style", "csDropDown", &TDataDFM::ComboStyle, 0},
                                     {"Font.Style", "[fsBold]", &TDataDFM::FontStyle, 1},
                                     {"DragMode", "dmManual", &TDataDFM::DragMode, 0},
                                     {"DragMode", "dmAutomatic", &TDataDFM::DragMode, 1},
                                     {"BevelOuter", "bvNone", &TDataDFM::BevelOuter, 0},
                                     {"BevelOuter", "bvRaised", &TDataDFM::BevelOuter, 2},
                                     {"Font.Style", "[fsUnderline]", &TDataDFM::FontStyle, 4},
                                     {"Cursor", "crHandPoint", &TDataDFM::Cursor, -7},
                                     {"Cursor", "crSizeNS", &TDataDFM::Cursor, -11}};

// Lists in brackets: which edges a control follows.
inline constexpr std::string_view kAnchors[] = {"akLeft", "akRight", "akTop", "akBottom"};
// The whole value as a single text, with its comma and space. The same two words in the other
// order, or without the space, are a different text.
inline constexpr std::string_view kMultiSelect = "[msControlSelect, msShiftSelect]";

// A colour that may be written by name.
struct ColourName {
    std::string_view name;
    int colour;
};
// Blue stands in the high byte, green in the middle and red in the low one: clBlue is 0x770000,
// which is 0x77 = 119 of 255 for blue and nothing for the others. A new colour copied from a
// red-first notation has to have its outer bytes swapped.
inline constexpr ColourName kColours[] = {
    {"clBlack", 0x000000}, {"clBlue", 0x770000}, {"clGreen", 0x007700}, {"clWhite", 0xFFFFFF}};

// Joins the key of an event to its kind. The value beside the key in the description is the name
// of the handler, which DeclareEventVCL later joins to a method.
struct EventKey {
    std::string_view key;
    eTipoEventos kind;
};
// Keys have to be compared whole: "OnClose" is also the beginning of "OnCloseQuery" and stands
// before it, so a match by prefix would pick the wrong kind. The kinds behind TForm's OnMove and
// OnEndMove have no row, so those are set from code and not from a description.
inline constexpr EventKey kEvents[] = {{"OnClick", eOnClick},
                                       {"OnDblClick", eOnDblClick},
                                       {"OnChanging", eOnChanging},
                                       {"OnChange", eOnChange},
                                       {"OnActivate", eOnActivate},
                                       {"OnCreate", eOnCreate},
                                       {"OnSelectionChange", eOnSelectionChange},
                                       {"OnEnter", eOnEnter},
                                       {"OnExit", eOnExit},
                                       {"OnResize", eOnResize},
                                       {"OnClose", eOnClose},
                                       {"OnStartDrag", eOnStartDrag},
                                       {"OnEndDrag", eOnEndDrag},
                                       {"OnDragOver", eOnDragOver},
                                       {"OnDragDrop", eOnDragDrop},
                                       {"OnContextPopup", eOnContextPopup},
                                       {"OnPaint", eOnPaint},
                                       {"OnMouseEnter", eOnMouseEnter},
                                       {"OnMouseLeave", eOnMouseLeave},
                                       {"OnTimer", eOnTimer},
                                       {"OnCloseQuery", eOnCloseQuery},
                                       {"OnExpanding", eOnExpanding},
                                       {"OnMouseMove", eOnMouseMove},
                                       {"OnMouseDown", eOnMouseDown},
                                       {"OnMouseUp", eOnMouseUp},
                                       {"OnMouseWheel", eOnMouseWheel},
                                       {"OnExpanded", eOnExpanded},
                                       {"OnCollapsed", eOnCollapsed},
                                       {"OnEdited", eOnEdited},
                                       {"OnEditing", eOnEditing},
                                       {"OnKeyDown", eOnKeyDown},
                                       {"OnKeyUp", eOnKeyUp},
                                       {"OnDrawItem", eOnDrawItem},
                                       {"OnDrawCell", eOnDrawCell},
                                       {"OnSetEditText", eOnSetEditText},
                                       {"OnColumnMoved", eOnColumnMoved},
                                       {"OnTopLeftChanged", eOnTopLeftChanged},
                                       {"OnColumnClick", eOnColumnClick},
                                       {"OnCompare", eOnCompare},
                                       {"OnCanResize", eOnCanResize}};

}  // namespace dfm
