/*
 * Turns a RichPage into the contents of a wxRichTextCtrl and back, and makes the edits that need
 * more than one wx call. Going in, each line becomes a paragraph holding text and image objects;
 * coming out, the paragraphs are walked and split into lines and runs again. Attributes and
 * StyleOf are the two directions for styles, NewImage and PictureOf those for pictures, so a field
 * added to one needs its counterpart in the other.
 */
#include "frames/pages/PageInEdit.h"

#include <wx/log.h>
#include <wx/richtext/richtextctrl.h>

#include "canvas/TSkinVarnoGPS.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/folders/SafePaths.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

// Indexed by RichPage::Alignment on the way in and searched on the way out, so its order must
// follow that enum.
constexpr wxTextAttrAlignment kAlignments[] = {wxTEXT_ALIGNMENT_LEFT, wxTEXT_ALIGNMENT_CENTRE,
                                               wxTEXT_ALIGNMENT_RIGHT, wxTEXT_ALIGNMENT_JUSTIFIED};

wxRichTextAttr Attributes(const RichPage::Style& style) {
    wxRichTextAttr attributes;
    attributes.SetFontWeight(style.bold ? wxFONTWEIGHT_BOLD : wxFONTWEIGHT_NORMAL);
    attributes.SetFontStyle(style.italic ? wxFONTSTYLE_ITALIC : wxFONTSTYLE_NORMAL);
    attributes.SetFontUnderlined(style.underline);
    attributes.SetFontPixelSize(style.size);
    // A run with a ground but no colour gets black ink, as the skin's text colour might not be
    // legible on that ground. StyleOf drops this black again.
    if (style.colour || style.background) attributes.SetTextColour(style.colour.value_or(TColoresIG::Black));
    if (style.background) attributes.SetBackgroundColour(*style.background);
    return attributes;
}

// GetFontSize gives a bare number in whichever unit was set, so it is taken only when that unit is
// pixels. A size in points isn't converted but replaced by the base size.
int SizeOf(const wxRichTextAttr& attributes) {
    return attributes.HasFontPixelSize() ? attributes.GetFontSize() : RichPage::kBaseSize;
}

// The colours that the page is shown in anyway aren't the text's own.
RichPage::Style StyleOf(const wxRichTextAttr& attributes) {
    const wxColour ink = SkinVarnoGPS[TSkinVarnoGPS::TextWin],
                   paper = SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin];
    // Empty for an unset colour, the skin's colour, or plain black ink and white paper. Black text
    // therefore comes back as text without a colour, even if black was chosen for it.
    const auto unless = [](const wxColour& colour, const wxColour& usual,
                           const wxColour& onPaper) -> std::optional<TColorIG> {
        if (!colour.IsOk() || colour == usual || colour == onPaper) return {};
        return TColorIG(colour.Red(), colour.Green(), colour.Blue());
    };
    return {attributes.GetFontWeight() >= wxFONTWEIGHT_BOLD,
            attributes.GetFontStyle() == wxFONTSTYLE_ITALIC,
            attributes.GetFontUnderlined(),
            SizeOf(attributes),
            unless(attributes.GetTextColour(), ink, *wxBLACK),
            unless(attributes.GetBackgroundColour(), paper, *wxWHITE)};
}

// Gives an image in every case: what can't be read or is too large becomes a grey box of 48 by 48.
wxImage ImageOf(const RichPage::Picture& picture, const TStringNomFitx& folder) {
    constexpr int kBox = 48, kGrey = 200, kWidestShown = 1024;
    constexpr long long kMostPixels = 100'000'000;
    if (!wxImage::FindHandler(wxBITMAP_TYPE_JPEG)) wxInitAllImageHandlers();
    // Silences wx's own error messages until the function returns; the grey box tells enough.
    const wxLogNull quiet;
    wxImage image;
    TStringNomFitx file;
    int width = 0, height = 0, bits = 0;
    // The header is checked before LoadFile, so an enormous picture is turned down without
    // decoding its pixels. The product is made in long long, as it could overflow an int, and abs
    // covers a negative height. 10,000 x 10,000 is just refused, 10,000 x 9,999 passes.
    const bool readable = JoinAddressInside(folder, picture.name, file) &&
                          TDibIGformat::Lee_Cabecera_File(file, width, height, bits) &&
                          std::abs(1LL * width * height) < kMostPixels;
    if (!readable || !image.LoadFile(file)) {
        image.Create(kBox, kBox);
        image.Clear(kGrey);
    }
    // 0 means the image's own measure. Giving only one of the two doesn't scale the other.
    wxSize size(picture.width ? picture.width : image.GetWidth(),
                picture.height ? picture.height : image.GetHeight());
    // Shrinks in proportion: 2048 x 600 becomes 1024 x 300. For 4096 x 3 the height would round
    // down to 0, hence the minimum of 1.
    if (size.x > kWidestShown) size = {kWidestShown, std::max(1, size.y * kWidestShown / size.x)};
    return size == image.GetSize() ? image : image.Scale(size.x, size.y, wxIMAGE_QUALITY_HIGH);
}

// What the page says of the picture travels with it, through the clipboard and undo too.
wxRichTextImage* NewImage(const RichPage::Picture& picture, const TStringNomFitx& folder,
                          wxRichTextObject* parent) {
    wxImage image = ImageOf(picture, folder);
    // Belongs to whoever it is handed to, the paragraph or the buffer.
    auto* object = new wxRichTextImage(parent);
    object->GetImageBlock().MakeImageBlock(image, wxBITMAP_TYPE_PNG);
    wxRichTextProperties& properties = object->GetProperties();
    properties.SetProperty("name", wxString::FromUTF8(picture.name));
    // The sizes asked for, not those shown: a 0 stays 0, and neither the limit of 1024 nor the
    // grey box gets into the page.
    properties.SetProperty("width", long{picture.width});
    properties.SetProperty("height", long{picture.height});
    if (picture.left) object->GetAttributes().GetTextBoxAttr().SetFloatMode(wxTEXT_BOX_ATTR_FLOAT_LEFT);
    return object;
}

RichPage::Picture PictureOf(const wxRichTextImage& image) {
    const wxRichTextProperties& properties = image.GetProperties();
    return {properties.GetPropertyString("name").utf8_string(),
            static_cast<int>(properties.GetPropertyLong("width")),
            static_cast<int>(properties.GetPropertyLong("height")),
            image.GetAttributes().GetTextBoxAttr().IsFloating()};
}

// Calls `use` with each child of that class.
template <class Child, class Use>
void ForEach(wxRichTextCompositeObject& parent, Use use) {
    // The next node is read after `use` returns, so `use` mustn't remove the child it is given.
    for (auto node = parent.GetChildren().GetFirst(); node; node = node->GetNext())
        if (auto* child = dynamic_cast<Child*>(node->GetData())) use(*child);
}

void AppendParagraph(std::vector<RichPage::Line>& lines, wxRichTextParagraph& paragraph) {
    // An alignment that isn't in the table, such as an unset one, counts as its first entry.
    const auto found = std::ranges::find(kAlignments, paragraph.GetAttributes().GetAlignment());
    const auto alignment = RichPage::Alignment(found == std::end(kAlignments) ? 0 : found - kAlignments);
    // Added before looking at the children, so a paragraph without content still gives a line.
    lines.push_back({alignment, {}});
    ForEach<wxRichTextObject>(paragraph, [&](wxRichTextObject& object) {
        if (const auto* image = dynamic_cast<wxRichTextImage*>(&object)) {
            // An image without this property wasn't made by NewImage and has no file name to
            // write, so it is left out.
            if (image->GetProperties().HasProperty("name"))
                lines.back().runs.push_back({{}, {}, PictureOf(*image)});
        } else if (const auto* text = dynamic_cast<wxRichTextPlainText*>(&object)) {
            // The text's own attributes may be partial; combined with the paragraph's they give
            // what is really shown.
            const RichPage::Style style = StyleOf(paragraph.GetCombinedAttributes(text->GetAttributes()));
            // A line break inside a paragraph starts a new line with the same alignment: "a",
            // break, "b" gives two. The '\0' replaces wxSplit's default escape character, the
            // backslash, which would otherwise be swallowed from the text.
            const wxArrayString pieces = wxSplit(text->GetText(), wxRichTextLineBreakChar, '\0');
            for (size_t i = 0; i < pieces.size(); i++) {
                if (i) lines.push_back({alignment, {}});
                lines.back().Add(style, pieces[i].utf8_string());
            }
        }
    });
}

}  // namespace

void UseSkinInEdit(wxRichTextCtrl& edit) {
    wxRichTextAttr basic = edit.GetBasicStyle();
    basic.SetTextColour(SkinVarnoGPS[TSkinVarnoGPS::TextWin]);
    edit.SetBasicStyle(basic);
    edit.SetBackgroundColour(SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin]);
    // Enlarges only what is shown; the pixel sizes in the attributes, and so in the page, stay as
    // they are.
    edit.SetScale(CurrentTheme.textScale, true);
}

void ShowPageInEdit(wxRichTextCtrl& edit, const RichPage& page, const TStringNomFitx& folder) {
    constexpr int kMargin = 12;
    wxRichTextAttr basic = edit.GetBasicStyle();
    // Resets weight, slant, underline and size to those of a default Style, whatever the edit had
    // before.
    basic.Apply(Attributes({}));
    basic.SetFontFaceName("Arial");
    basic.SetParagraphSpacingAfter(0);
    edit.SetBasicStyle(basic);
    // Must follow SetBasicStyle: `basic` was fetched before the skin's colour was set and would
    // overwrite it.
    UseSkinInEdit(edit);
    edit.SetMargins(kMargin, kMargin);
    edit.Clear();

    // Built in place: typing it in would lay all out again for each run.
    wxRichTextBuffer& buffer = edit.GetBuffer();
    // A cleared buffer still holds one empty paragraph, which would stay as an extra first line.
    buffer.DeleteChildren();
    for (const RichPage::Line& line : page.lines) {
        wxRichTextAttr aligned;
        aligned.SetAlignment(kAlignments[int(line.alignment)]);
        auto* paragraph = new wxRichTextParagraph(&buffer, &aligned);  // the buffer's, with its children
        buffer.AppendChild(paragraph);
        for (const RichPage::Run& run : line.runs) {
            wxRichTextAttr attributes = Attributes(run.style);
            if (run.picture)
                paragraph->AppendChild(NewImage(*run.picture, folder, paragraph));
            else
                paragraph->AppendChild(
                    new wxRichTextPlainText(wxString::FromUTF8(run.text), paragraph, &attributes));
        }
        // wx's own empty paragraphs hold an empty text as well.
        if (line.runs.empty()) paragraph->AppendChild(new wxRichTextPlainText("", paragraph));
    }
    // Objects appended by hand have no positions yet, and the layout and the insertion point rely
    // on them.
    buffer.UpdateRanges();
    edit.Invalidate();
    edit.LayoutContent();
    edit.SetInsertionPoint(0);
    edit.DiscardEdits();
    edit.Refresh();
}

// Reads the buffer as it stands now. The number of lines can exceed that of the paragraphs,
// because of line breaks inside them.
std::vector<RichPage::Line> LinesOfEdit(wxRichTextCtrl& edit) {
    std::vector<RichPage::Line> lines;
    ForEach<wxRichTextParagraph>(edit.GetBuffer(),
                                 [&](wxRichTextParagraph& paragraph) { AppendParagraph(lines, paragraph); });
    if (lines.empty()) lines.emplace_back();
    // no file keeps that of an empty one
    for (RichPage::Line& line : lines)
        if (line.runs.empty()) line.alignment = RichPage::Alignment::Left;
    return lines;
}

void InsertPicture(wxRichTextCtrl& edit, const RichPage::Picture& picture, const TStringNomFitx& folder) {
    edit.BeginBatchUndo("Picture");
    // In the same batch as the insertion, so one undo takes back both. The insertion point is read
    // afterwards, since deleting can move it.
    edit.DeleteSelection();
    wxRichTextBuffer& buffer = edit.GetBuffer();
    buffer.InsertObjectWithUndo(edit.GetInsertionPoint(), NewImage(picture, folder, &buffer), &edit, 0);
    edit.EndBatchUndo();
}

void ChangeFontSize(wxRichTextCtrl& edit, int pixels) {
    const auto changed = [&](int size) {
        constexpr int kSmallest = 4;
        wxRichTextAttr attributes;
        // The two ends differ: a step that would fall below 4 is not taken at all, while one
        // beyond the largest size stops there. With -2, 6 becomes 4 but 5 stays 5.
        attributes.SetFontPixelSize(
            size + pixels < kSmallest ? size : std::min(size + pixels, RichPage::kLargestSize));
        return attributes;
    };
    if (!edit.HasSelection()) {
        wxRichTextAttr typing = edit.GetDefaultStyleEx();
        typing.Apply(changed(SizeOf(typing)));
        return edit.SetAndShowDefaultStyle(typing);
    }
    const wxRichTextRange selection = edit.GetInternalSelectionRange();
    // Gathered first and changed afterwards, because setting a style can split text objects while
    // ForEach is still walking them. Each stretch keeps its own starting size, so a mixed
    // selection stays mixed.
    std::vector<std::pair<wxRichTextRange, int>> stretches;
    ForEach<wxRichTextParagraph>(edit.GetBuffer(), [&](wxRichTextParagraph& paragraph) {
        ForEach<wxRichTextPlainText>(paragraph, [&](wxRichTextPlainText& text) {
            wxRichTextRange range = text.GetRange();
            if (range.IsOutside(selection)) return;
            // A text that is only partly selected changes only in that part.
            range.LimitTo(selection);
            stretches.emplace_back(range, SizeOf(paragraph.GetCombinedAttributes(text.GetAttributes())));
        });
    });
    edit.BeginBatchUndo("Size");
    // Internal ranges include their last position, public ones end one past it; FromInternal
    // converts for SetStyleEx.
    for (const auto& [range, size] : stretches)
        edit.SetStyleEx(range.FromInternal(), changed(size),
                        wxRICHTEXT_SETSTYLE_WITH_UNDO | wxRICHTEXT_SETSTYLE_CHARACTERS_ONLY);
    edit.EndBatchUndo();
}
