#include <wx/app.h>
#include <wx/clipbrd.h>
#include <wx/msgdlg.h>
#include <wx/thread.h>

#include <future>

#include "base/CarefulQuestion.h"
#include "base/System.h"
#include "files/translations/TIdiomaDef.h"

// The clipboard and the plain message box.

void Clipboard_SetTextBuf(const DString& t) {
    const wxClipboardLocker open;
    if (!open) return;
    const wxString text = t;
    wxTheClipboard->SetData(new wxTextDataObject(text));
}

void Clipboard_GetTextBuf(DString& t) {
    const wxClipboardLocker open;
    wxTextDataObject text;
    if (!open || !wxTheClipboard->IsSupported(wxDF_UNICODETEXT) || !wxTheClipboard->GetData(text)) return;
    t = text.GetText();
}

// A message may quote a damaged file: what is endless is cut, and long words may break, so that the buttons
// stay on the screen.
static wxString Readable(const char* message) {
    constexpr size_t kLongest = 2000, kWordPart = 80, kMostLines = 35;
    constexpr char kMayBreak[] = "\u200B", kMore[] = "…";
    const std::string_view whole = message ? message : "";
    std::string text;
    size_t word = 0, lines = 1, end = 0;
    for (; end < whole.size(); end++) {
        const char c = whole[end];
        const bool begins = (c & 0xC0) != 0x80;  // a letter, not the rest of one
        if (begins && (text.size() >= kLongest || lines > kMostLines)) return DString((text + kMore).c_str());
        word = c == ' ' || c == '\n' ? 0 : word + begins;
        if (begins && word && word % kWordPart == 0) text += kMayBreak;
        lines += c == '\n';
        text += c;
    }
    return DString(text.c_str());
}

int MessageBoxA(void* parent, const char* t, const char* title, int flags) {
    if (!wxIsMainThread()) {
        // The asking thread waits; the window's thread shows the box.
        std::promise<int> answer;
        wxTheApp->CallAfter([&] { answer.set_value(MessageBoxA(parent, t, title, flags)); });
        return answer.get_future().get();
    }
    const int buttons = flags & MB_ButtonsMask;
    // With wxOK | wxCANCEL the toolkit would put Cancel last, as in none of the other boxes.
    const bool okCancel = buttons == MB_OkCancel;
    long style = buttons == MB_YesNoCancel         ? wxYES_NO | wxCANCEL
                 : okCancel || buttons == MB_YesNo ? wxYES_NO
                                                   : wxOK;
    switch (flags & MB_PictureMask) {
        case MB_Error:
            style |= wxICON_ERROR;
            break;
        case MB_Question:
            style |= wxICON_QUESTION;
            break;
        case MB_Warning:
            style |= wxICON_WARNING;
            break;
        case MB_Information:
            style |= wxICON_INFORMATION;
            break;
    }
    if (flags & MB_NoFirst) style |= wxNO_DEFAULT;
    const wxString text = Readable(t), header = DString(title);
    wxMessageDialog box(static_cast<wxWindow*>(parent), text, header, style);
    const auto& w = PtrIdiomaDef->Windows;  // the desktop may speak another language
    const wxString yes = DString(w.Yes), no = DString(w.No);
    const wxString accept = DString(w.Accept), cancel = DString(w.Cancel);
    okCancel                    ? box.SetYesNoLabels(accept, cancel)
    : buttons == MB_YesNoCancel ? box.SetYesNoCancelLabels(yes, no, cancel)
    : buttons == MB_YesNo       ? box.SetYesNoLabels(yes, no)
                                : box.SetOKLabel(accept);
    switch (box.ShowModal()) {
        case wxID_YES:
            return okCancel ? ANSWER_Ok : ANSWER_Yes;
        case wxID_NO:
            return okCancel ? ANSWER_Cancel : ANSWER_No;
        case wxID_CANCEL:
            return ANSWER_Cancel;
        default:
            return ANSWER_Ok;
    }
}
