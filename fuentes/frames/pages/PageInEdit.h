#pragma once
#include "elements/richtext/RichPage.h"

class wxRichTextCtrl;

// Between a page and the edit that shows it. Pictures are read from the page's folder; one that can't be is a
// grey box, and stays in the page.

void UseSkinInEdit(wxRichTextCtrl& edit);  // for the ground, and for text that has no colour of its own
void ShowPageInEdit(wxRichTextCtrl& edit, const RichPage& page, const TStringNomFitx& folder);
std::vector<RichPage::Line> LinesOfEdit(wxRichTextCtrl& edit);
void InsertPicture(wxRichTextCtrl& edit, const RichPage::Picture& picture, const TStringNomFitx& folder);

// Makes each stretch of the selection larger or smaller by so many pixels, in one step of undo; without a
// selection, what is typed next.
void ChangeFontSize(wxRichTextCtrl& edit, int pixels);
