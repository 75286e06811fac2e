/*
 * Shows messages and saves an element behind a wait window. Guarda_Elemento_Directo packs its
 * arguments into a TGuardar, which Ejecuta_Proceso_Lento passes to func_guardar; the result and
 * the error text then go to MessageBoxIO2. Messages end in MessageBoxIO, which prefers the
 * callback if one is set.
 */
#include "elements/TElemsIO.h"

#include "base/Sistema.h"
#include "base/TProcesosLentos.h"
#include "elements/TElementoGPS.h"
#include "files/TIdiomaDef.h"

TElemsIO ElemsIO;

// ---- Messages

int TElemsIO::MessageBoxIO(const char* texto, const char* titulo, int flags) {
    if (mensaje_) return mensaje_(texto, titulo, flags);
    static bool mostrando = false;
    // While one box is open, a second message isn't shown and counts as answered with OK.
    if (mostrando) return 1;
    mostrando = true;
    const int respuesta = MessageBoxA(nullptr, texto, titulo, flags);
    mostrando = false;
    return respuesta;
}

void TElemsIO::MessageBoxIO2(bool ok, const DString& error) {
    // After a success, "@Done" shows "Done" and a text without "@" stays silent; after a failure
    // any text is shown.
    if (!error.strlen() || (ok && error[0] != '@')) return;
    MessageBoxIO(error.c_str() + (ok ? 1 : 0), PtrIdiomaDef->DudazUZI[1], ok ? 64 : 16);
}

void TElemsIO::MessageBoxIO_Warning(const char* texto, const char* titulo) {
    MessageBoxIO(texto + (*texto == '@'), titulo, 64);
}

// ---- Saving

namespace {
struct TGuardar {
    TElementoGPS& elemento;
    const TStringNomFitx& nombre;
    const char* opciones;
};
}  // namespace

static bool func_guardar(void* datos, DString& error, TMonitorProc* m) {
    const auto& t = *static_cast<TGuardar*>(datos);
    if (t.elemento.bits.save_prohibido) {
        error = "datos.obj->bits.save_prohibido";
        return false;
    }
    const bool ok = t.elemento.GravateComo(t.nombre, error, m, t.opciones);
    if (ok)
        t.elemento.TeGuarde();
    else
        t.elemento.bits.autoguardar = false;
    return ok;
}

bool TElemsIO::Guarda_Elemento_Directo(const TStringNomFitx& nom, TElementoGPS& e, const char* opciones) {
    // Lives on this stack and holds references, so the work must end before the function returns.
    TGuardar trabajo{e, nom, opciones};
    DString error, proceso = PtrIdiomaDef->DudazUZI[122];
    proceso.Sustituye("%s", nom);
    const bool ok = Ejecuta_Proceso_Lento(func_guardar, &trabajo, error, proceso, PtrIdiomaDef->DudazUZI[1]);
    MessageBoxIO2(ok, error);
    return ok;
}
