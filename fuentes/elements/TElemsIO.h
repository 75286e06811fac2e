#pragma once
#include <functional>

#include "base/TStringNomFitx.h"

class TElementoGPS;

// Reads and writes elements with the user in the loop, and shows what there is to say about it.
//
// Flags of message boxes: 16 an error, 64 information, 4 yes/no, 3 yes/no/cancel, 33 OK/cancel, 35
// yes/no/cancel with a question mark. Answers: 1 OK, 2 cancel, 6 yes, 7 no. An error text that begins with
// "@" is a note: it is shown after a success.
class TElemsIO {
public:
    using FuncMessageBox = std::function<int(const char* texto, const char* titulo, int flags)>;

    void SetCallbackMessageBox(FuncMessageBox f) { mensaje_ = std::move(f); }  // who shows them; empty: wx
    int MessageBoxIO(const char* texto, const char* titulo, int flags);
    void MessageBoxIO2(bool ok, const DString& error);
    void MessageBoxIO_Warning(const char* texto, const char* titulo);

    // Writes the element under that name while a wait window shows. It keeps its own name.
    bool Guarda_Elemento_Directo(const TStringNomFitx& nom, TElementoGPS& e, const char* opciones = nullptr);

private:
    FuncMessageBox mensaje_;
};

extern TElemsIO ElemsIO;
