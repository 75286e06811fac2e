/*
 * Creates a rich text control from DfmData and passes its text changes on as eOnChange, bound only
 * when a handler asks for it.
 */
#include "vcl/controls/TRichEdit.h"

#include "vcl/forms/Forms.h"

TvclObject* TRichEdit::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxRichTextCtrl::Create(parent->Window(), GetID(), DfmData.Text, r.Pos(), r.Size(),
                           wxRE_MULTILINE | wxWANTS_CHARS | wxBORDER_THEME);
    return this;
}

bool TRichEdit::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnChange) return BindEvent(kind, &TRichEdit::OnTextChanged, wxEVT_TEXT);
    return TControl::CreaEvento_WX(kind);
}

TPointIG TRichEdit::getCaretPos() const {
    long column = 0, line = 0;
    // The column comes out first, as x, then the line, as y, both counted from 0.
    PositionToXY(GetInsertionPoint(), &column, &line);
    return {static_cast<int>(column), static_cast<int>(line)};
}
