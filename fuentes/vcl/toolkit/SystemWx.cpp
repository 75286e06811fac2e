#include <wx/app.h>
#include <wx/clipbrd.h>
#include <wx/msgdlg.h>
#include <wx/thread.h>

#include <future>

#include "base/System.h"

// The clipboard and the plain message box.

void Clipboard_SetTextBuf(const DString& t) {
    const wxClipboardLocker abierto;
    if (!abierto) return;
    const wxString texto = t;
    wxTheClipboard->SetData(new wxTextDataObject(texto));
}

void Clipboard_GetTextBuf(DString& t) {
    const wxClipboardLocker abierto;
    wxTextDataObject texto;
    if (!abierto || !wxTheClipboard->IsSupported(wxDF_UNICODETEXT) || !wxTheClipboard->GetData(texto)) return;
    t = texto.GetText();
}

// Flags and answers are the classic ones: buttons 0 OK, 1 OK and Cancel, 3 Yes, No and Cancel, 4 Yes and No;
// icons 16 error, 32 question, 48 warning, 64 information; answers 1 OK, 2 Cancel, 6 Yes, 7 No.
int MessageBoxA(void* padre, const char* t, const char* titulo, int flags) {
    if (!wxIsMainThread()) {
        // The asking thread waits; the window's thread shows the box.
        std::promise<int> respuesta;
        wxTheApp->CallAfter([&] { respuesta.set_value(MessageBoxA(padre, t, titulo, flags)); });
        return respuesta.get_future().get();
    }
    const int botones = flags & 15;
    long estilo = botones == 1   ? wxOK | wxCANCEL
                  : botones == 3 ? wxYES_NO | wxCANCEL
                  : botones == 4 ? wxYES_NO
                                 : wxOK;
    switch (flags & 0xF0) {
        case 16:
            estilo |= wxICON_ERROR;
            break;
        case 32:
            estilo |= wxICON_QUESTION;
            break;
        case 48:
            estilo |= wxICON_WARNING;
            break;
        case 64:
            estilo |= wxICON_INFORMATION;
            break;
    }
    const wxString texto = DString(t), cabecera = DString(titulo);
    switch (wxMessageBox(texto, cabecera, estilo, static_cast<wxWindow*>(padre))) {
        case wxYES:
            return 6;
        case wxNO:
            return 7;
        case wxCANCEL:
            return 2;
        default:
            return 1;
    }
}
