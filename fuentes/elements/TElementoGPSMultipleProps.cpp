/*
 * Lets several selected elements pass for a single one: a request goes on to the elements, and
 * their answers are joined by a rule that suits the question. Questions about files need all to
 * agree, a change or a load succeeds if one element accepts it, and the list of fields comes from
 * the first. Saving under a name gives each element a file of its own. GravaStream and LeeStream
 * share one layout and have to change together; the reader makes new elements and adds them to the
 * selection.
 */
#include "elements/TElementoGPSMultipleProps.h"

#include <algorithm>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "base/TUnidades.h"
#include "base/threads/MainThread.h"
#include "elements/ElementFactory.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/LinksBeside.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/io/FileStamps.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/FirstLines.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"

TElementoGPSMultipleProps::TElementoGPSMultipleProps() : TElementoGPS(OBJ_Multiple, nullptr) {}

TTipoObjetoGPS TElementoGPSMultipleProps::Tipo_Obj_0() const {
    return elems.Numero() ? elems[0].Tipo() : OBJ_None;
}

// An empty selection answers false; elems[0] is read inside the loop alone, where there is at
// least one element.
bool TElementoGPSMultipleProps::Todos_Mismo_Tipo() const {
    for (const TElementoGPS& e : elems)
        if (e.bits.tipo != elems[0].bits.tipo) return false;
    return elems.Numero() > 0;
}

// Ties keep their order, and an element without an extent counts as area 0: areas 6, none and 2
// come out as none, 2, 6. The emptying must not delete the elements, as the same pointers go back
// in.
void TElementoGPSMultipleProps::Ordena_Menor_a_Mayor() {
    std::vector<std::pair<float, TElementoGPS*>> areas;
    for (TElementoGPS& e : elems) {
        TRectCoord r;
        const bool has = e.Incre_Extremos(r);
        areas.push_back({has ? float(r.Ancho() * r.Alto()) : 0, &e});
    }
    std::stable_sort(areas.begin(), areas.end(), [](auto& a, auto& b) { return a.first < b.first; });
    elems.Vacia(false);
    for (const auto& a : areas) elems.Anyade(a.second);
}

void TElementoGPSMultipleProps::Nom__Elemento(DString& text) {
    if (elems.Numero() == 1) return elems[0].Nom__Elemento(text);
    text.Dsprintf(PtrIdiomaDef->DudazUZI[21035], elems.Numero());  // "%d elements"
}
int TElementoGPSMultipleProps::Numero() const { return elems.Numero(); }
int TElementoGPSMultipleProps::PuedeCopiarCortarPegarBorrar() { return 1 | 2 | 8; }
void TElementoGPSMultipleProps::Vacia() { elems.Vacia(false); }

bool TElementoGPSMultipleProps::IsFile() const {
    for (const TElementoGPS& e : elems)
        if (!e.IsFile()) return false;
    return true;
}

bool TElementoGPSMultipleProps::PermisoBorrarArchivo() {
    for (TElementoGPS& e : elems)
        if (!e.PermisoBorrarArchivo()) return false;
    return true;
}

bool TElementoGPSMultipleProps::Incre_Extremos(TRectCoord& r) {
    bool any = false;
    for (TElementoGPS& e : elems) any |= e.Incre_Extremos(r);
    return any;
}

void TElementoGPSMultipleProps::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* sub, TTElementoGPS_Sels* sels) {
    for (TElementoGPS& e : elems) e.Pinta_Elemento(idc, sub, sels);
}

int TElementoGPSMultipleProps::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (TElementoGPS& e : elems) children.Anyade(&e);
    return children.Numero();
}

void TElementoGPSMultipleProps::Lista_Todos_Archivos(VectorS<TStringNomFitx>& main,
                                                     VectorS<TStringNomFitx>& attachments) {
    for (TElementoGPS& e : elems) e.Lista_Todos_Archivos(main, attachments);
}

bool TElementoGPSMultipleProps::Load() {
    VectorP<TElementoGPS> copy(10, 10, false);  // loading may change the selection
    ObtenHijos_Adv(copy, nullptr);
    bool any = false;
    for (TElementoGPS& e : copy) any |= e.Load();
    return any;
}

int TElementoGPSMultipleProps::Dragable(int type, int index) {
    // Starts with both bits set, and an element can only clear them. One with a path keeps bit 1
    // whatever it answers: 2 with a path becomes 3, 2 without one stays 2, and together they give
    // 2.
    int all = 3;
    for (TElementoGPS& e : elems) all &= e.Dragable(type, index) | (e.nombre.npath().strlen() ? 1 : 0);
    return all;
}

// ---- Fields

void TElementoGPSMultipleProps::Obten_Campos_Props(TCampos& fields) {
    if (!elems.Numero()) return;
    elems[0].Obten_Campos_Props(fields);
    // Asked of the first element, so that its own AnyadeSubCampos supplies the fields below.
    elems[0].InflaSubCampos(fields);
}

bool TElementoGPSMultipleProps::Campo_Global_Editable(TEnumCampo field) const {
    return elems.Numero() && elems[0].Campo_Global_Editable(field);
}

bool TElementoGPSMultipleProps::Campo_Global_Visible(TEnumCampo field) const {
    return elems.Numero() && elems[0].Campo_Global_Visible(field);
}

bool TElementoGPSMultipleProps::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val,
                                                          TParamsRetValCampo& p) {
    bool has = false;
    // Elements without the field are passed over, and the first one with it sets the value. Texts
    // "A", "B", "A" end up empty, as the cleared text differs from the last "A" too. Colours 255
    // and 0 with equal texts keep the text but clear comun.
    for (TElementoGPS& e : elems) {
        TValCampo itsOwn;
        if (!e.Retorna_Val_Campo_Global2(field, itsOwn, p)) continue;
        if (!has) val = itsOwn;
        const bool sameText = itsOwn.texto == val.texto;
        if (!sameText) val.texto = "";
        // What is painted would still show the first one's. A colour has no text.
        const bool otherColour = Magnitud_Campo(field) == MAG_Color && itsOwn.AsInteger() != val.AsInteger();
        if (otherColour || (!sameText && HayPintaPropiedad(field))) val.comun = false;
        has = true;
    }
    return has;
}

bool TElementoGPSMultipleProps::Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) {
    // An element that answers false must leave the list alone, since the next one adds to the same
    // list.
    for (TElementoGPS& e : elems)
        if (e.Get_Lista_Campo(idc, field, values)) return true;
    return false;
}

bool TElementoGPSMultipleProps::Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error) {
    bool any = false;
    for (TElementoGPS& e : elems) {
        TValCampo itsOwn = val;  // an element may change what it is given
        any |= e.Modifica_Campo_Global2(field, itsOwn, error);
    }
    return any;
}

// ---- Files

bool TElementoGPSMultipleProps::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* m,
                                            const char* options) {
    std::vector<TStringNomFitx> given;
    std::vector<DString> failures, notes;
    TStringNomFitx old;
    const auto occupied = [&](const TStringNomFitx& t, const TElementoGPS& from) {
        if (std::find(given.begin(), given.end(), t) != given.end()) return true;
        // it may still be read
        for (const TElementoGPS& e : elems)
            if (&e != &from && e.nombre == t) return true;
        // A file that isn't its own, or no longer: the user wasn't asked about it.
        const bool isItsOwn = from.nombre == t && !FileStamps::ChangedElsewhere(t);
        return !isItsOwn && FindReplaced(t, old);
    };
    for (TElementoGPS& e : elems) {
        const DString base = e.Get_Nom_Guardar_Como().nom_fitx_sinext();
        TStringNomFitx itsOwn = name;
        if (base.strlen()) itsOwn.Set_nom_fitx_sinext(PlainFileName(base.View()));
        const DString first = itsOwn.nom_fitx_sinext();
        // Each try starts again from the first name: "tour", "tour (2)", "tour (3)", and not "tour
        // (2) (3)".
        for (int n = 2; occupied(itsOwn, e); n++)
            itsOwn.Set_nom_fitx_sinext(DString(first) << " (" << n << ")");
        // Noted before the write, so the name stays taken even if the write fails.
        given.push_back(itsOwn);
        DString reason;
        // Declared before links, so at the end of the round links is destroyed first, while the
        // lock is held again. The lock is let go only while the element writes.
        std::unique_lock change(ShownData);
        const LinksBeside links(e, itsOwn);
        change.unlock();
        const bool written = e.GravateComo(itsOwn, reason, m, options);
        change.lock();
        if (written) FileStamps::Remember(itsOwn);
        if (TMonitorProc::HayStop(m)) return false;
        // A failure without a reason needs a text made here, or the next test would pass over it
        // as if it had gone well. A reason after a success is kept as a note.
        if (!written && !reason.strlen())
            TFicheroZKV::ComposeStringError(reason, TFicheroZKV::MF_Write, itsOwn);
        if (!reason.strlen()) continue;
        const DString file = e.nombre.nom_fitx_ext();
        DString text = NoteText(reason);
        if (text.strstr(file) < 0) text = DString(file) << ": " << text;
        (written ? notes : failures).push_back(text);
    }
    if (!failures.empty()) return Fail(error, FirstLines(failures));
    if (!notes.empty()) AddNote(error, FirstLines(notes));
    return true;
}

static constexpr const char* kMark = "TElementoGPSMultipleProps";

// The mark, int32 1 and int32 count; then for each element its kind and length, int32, and so many bytes that
// it wrote itself.
bool TElementoGPSMultipleProps::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == 3) return false;
    TFicheroZKV& f = *s.fichero;
    f.SetTokenMode(true);
    f << kMark << 1 << elems.Numero();
    for (TElementoGPS& e : elems) {
        // Written to memory first, because the length has to come before the bytes.
        TFicheroZKVdatos memory(TFicheroZKV::MF_Write | TFicheroZKV::MF_Text, 100000);
        // A copy, so that the element writes with the same settings but into the buffer; its error
        // then has to be carried back to s by hand.
        TFicheroStreamElementoGPS itsOwn(s);
        itsOwn.fichero = &memory;
        if (!e.GravaStream(itsOwn)) {
            s.error = itsOwn.error;
            return false;
        }
        int n = 0;
        const FileBuffer data = memory.Cierra_Retornando_Ptr(n);
        if (!data) return false;
        f << int(e.bits.tipo) << n;
        if (!f.PonTokenBin(data.get(), n)) return false;
    }
    return true;
}

bool TElementoGPSMultipleProps::LeeStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == 3) return false;
    TFicheroZKV& f = *s.fichero;
    f.SetTokenMode(true);
    DString text;
    f >> text;
    if (!(text == kMark)) return false;
    int version = 0, howMany = 0;
    f >> version >> howMany;
    std::vector<std::unique_ptr<TElementoGPS>> read;
    for (int i = 0; i < howMany && !f.eof(); i++) {
        int type = 0, length = 0;
        f >> type >> length;
        // Worked out in 64 bits and checked before memory is reserved, so a negative length, or
        // one that runs past the end of the file, ends the reading here.
        const long long end = f.PosActual64() + length;
        if (length < 0 || end > f.FileSize64()) return false;
        std::unique_ptr<TElementoGPS> e(CreateElement(TTipoObjetoGPS(type), this));
        // If CreateElement gives null, nothing is reserved or read, and the jump to end skips the
        // bytes. The same jump puts the next element in place when this one reads badly.
        std::vector<char> data(e ? size_t(length) : 0);
        if (e && f.LeeTokenBin(data.data(), length)) {
            TFicheroZKVdatos memory(TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, data.data(), length);
            TFicheroStreamElementoGPS itsOwn(s);
            itsOwn.fichero = &memory;
            if (e->LeeStream(itsOwn)) read.push_back(std::move(e));
        }
        f.Posicionate64(end);
    }
    // Elements enter the selection only after the loop, so a return from inside it leaves the
    // selection as it was and frees what was read.
    for (auto& e : read) elems.Anyade(e.release());
    return !read.empty();
}
