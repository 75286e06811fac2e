/*
 * Gives elements their default behaviour and keeps the tree consistent when they are moved or
 * destroyed. Questions an element can't answer climb through the parents until one overrides the
 * method; without a parent the answer is a refusal or nothing. Changes climb the same way, while
 * saving clears the marks of one element only. An element that goes reports to its parent, so that
 * the containers above can drop their references. Kinds that can't be saved or loaded end in the
 * error texts given here.
 */
#include "elements/TElementoGPS.h"

#include <utility>

#include "elements/filetypes/CompanionFiles.h"
#include "elements/filetypes/Losses.h"
#include "elements/lifetime/ElementLinks.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "elements/undo/ContentStates.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/positions/TRectCoordProy.h"

// With 8-byte pointers this is 32 bytes, for the virtual table pointer, nombre, bits and padre. A
// member that makes it larger stops the build here.
static_assert(sizeof(TElementoGPS) == 4 * sizeof(void*), "kept by the million");

// Only notes the parent; putting the element into the parent's list is left to the caller.
TElementoGPS::TElementoGPS(TTipoObjetoGPS type, TElementoGPS* p) : padre(p) {
    bits.tipo = uint8_t(type);
    bits.visible = true;
}

// The other one loses its parent, so its destructor won't report an element that lives on at the
// new address.
TElementoGPS::TElementoGPS(TElementoGPS&& other) noexcept
    : nombre(std::move(other.nombre)), bits(other.bits), padre(std::exchange(other.padre, nullptr)) {
    bits.nblw = bits.nblr = 0;  // who blocks the other one goes on blocking that
    bits.isLinked = false;
    if (other.bits.isLinked) MoveLinks(other, *this);
}

// The block counts stay with the address, since the threads that hold them will release them here.
// Pointers kept to the old content are forgotten, and those to the other one are led here.
TElementoGPS& TElementoGPS::operator=(TElementoGPS&& other) noexcept {
    // Moving onto itself would forget its own links.
    if (this == &other) return *this;
    if (bits.isLinked) ForgetLinks(*this);
    nombre = std::move(other.nombre);
    const TBits oldBits = bits;
    bits = other.bits;
    bits.nblw = oldBits.nblw;
    bits.nblr = oldBits.nblr;
    bits.isLinked = false;
    padre = std::exchange(other.padre, nullptr);
    if (other.bits.isLinked) MoveLinks(other, *this);
    return *this;
}

// The derived parts are already destroyed here, so the parent may use the pointer to find its
// references but not as the kind it was. padre must still be alive.
TElementoGPS::~TElementoGPS() {
    if (bits.nblw || bits.nblr) [[unlikely]]
        TThreadBlockElem::LetGo(*this);
    if (padre) padre->Destroying(this);
    if (bits.isLinked) [[unlikely]]
        ForgetLinks(*this);
}

// Called while the element is still whole, so an override of Destroying is reached too. Clearing
// padre keeps the destructor from reporting it a second time.
void TElementoGPS::PreDelete() {
    Destroying(this);
    padre = nullptr;
}

// Passes on `e`, not this element, so that ancestors at any height learn which one goes.
void TElementoGPS::Destroying(TElementoGPS* e) {
    if (padre) padre->Destroying(e);
}

void TElementoGPS::DesvinculaLink(TElementoGPS*) {
    // strstr gives an index: "://" has to follow a scheme, so 0 doesn't count, nor does a negative
    // result.
    const bool fromWeb = nombre.strstr("://") > 0;  // it hasn't gone with a device
    // Only an element whose own file can't be found any more goes on. Unchanged, it is just
    // unloaded; with unsaved work it is kept, and marked new and modified unless its name is an
    // FTP path.
    if (!IsFile() || fromWeb || TFitxUtils::Verifica_Existencia_Archivo(nombre)) return;
    // It stays, and asks for a name when it is saved; so does what would have asked for one anyway.
    if (!Modificado() && !bits.nuevo)
        UnLoad();
    else if (TFicheroZKV_FTP::SmellFTPPath_ZKV(nombre))
        LeaveFile(*this);
    else
        bits.nuevo = bits.modificado = true;
}

// ---- Files and names

TElementoGPS* TElementoGPS::GetPersistentElem() const {
    // The nearest file going upwards, beginning with the element itself; null if no ancestor is
    // one.
    if (IsFile()) return const_cast<TElementoGPS*>(this);
    return padre ? padre->GetPersistentElem() : nullptr;
}

bool TElementoGPS::CanShowCloseX() const { return IsFile(); }

void TElementoGPS::Hint_Elemento(THintElementoParams& p) { p.texto = ""; }

void TElementoGPS::Nom__Elemento(DString& text) {
    // A web address is shown whole unless the element is a file; other names are cut to the file
    // name with its extension.
    if (IsFile() || !(nombre.View().starts_with("http://") || nombre.View().starts_with("https://")))
        text = nombre.nom_fitx_ext();
    else
        text = nombre;
}

// An emptied element has nothing to save, but counts as new, so a later saving asks for a name.
void TElementoGPS::Vacia() {
    bits.modificado = false;
    bits.nuevo = true;
}

bool TElementoGPS::GravateI(DString& error, TMonitorProc* m) {
    return GravateComo(TStringNomFitx(nombre), error, m, nullptr);
}

bool TElementoGPS::GravateComo(const TStringNomFitx&, DString& error, TMonitorProc*, const char*) {
    error = "Save: Command not implemented";
    return false;
}

bool TElementoGPS::ReplacesOthersWork() const { return FileStamps::ChangedElsewhere(nombre); }

bool TElementoGPS::Lee(const TStringNomFitx&, DString& error, TMonitorProc*) {
    error = "Load: Command not implemented";
    return false;
}

// Leaves out the summary flag and the options, so a kind that has no use for them need only
// override Lee.
bool TElementoGPS::LeeEx(const TStringNomFitx& name, DString& error, TMonitorProc* m, bool, const char*) {
    return Lee(name, error, m);
}

TStringNomFitx TElementoGPS::Get_Nom_Guardar_Como() const { return nombre; }

TStringNomFitx TElementoGPS::GetFullPath() const {
    const TElementoGPS* file = GetPersistentElem();
    if (!file || file == this) return file ? nombre : TStringNomFitx();
    DString text;
    // Builds the path from the bottom up. For B in folder A of file F the text is "B", then "A#B",
    // and the result "F#A#B". Nom__Elemento overwrites its argument, hence the copy in `below`.
    for (auto* e = const_cast<TElementoGPS*>(this); e && e != file;) {
        const DString below = text;
        e->Nom__Elemento(text);
        if (below.strlen()) text << "#" << below;
        TElementoGPS* above = e->GetPadre();
        // An element that names itself as parent would keep the loop going forever.
        if (above == e) return {};
        e = above;
    }
    TStringNomFitx all = file->nombre;
    all.Texto() << "#" << text;
    return all;
}

void TElementoGPS::Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>&) {
    main.Anyade(nombre);
    // Companion files go into the main list too; the attachments are left to the kinds that have
    // them.
    AddCompanions(nombre, main);
}

DString TElementoGPS::StrForComparations() const { return nombre; }

TDibIG* TElementoGPS::GetIcon(int& index, TStringNomFitx& file) {
    index = -1;
    file = "";
    return nullptr;
}

bool TElementoGPS::SavedOk() {
    return IsFile() && !Modificado() && TFitxUtils::Verifica_Existencia_Archivo(nombre);
}

bool TElementoGPS::FreeToCopy() const {
    // One protected ancestor is enough to forbid copying all that lies below it.
    return !(padre && !padre->FreeToCopy()) && !bits.protegido && !bits.save_prohibido;
}

// ---- Places

bool TElementoGPS::Incre_Extremos(TRectCoord& r) {
    const TPuntoCoord* p = CoordPtr(-1);
    if (p) r.Incrementa(*p);
    return p;
}

bool TElementoGPS::Incre_Extremos2(TRectCoordProy& r) { return Incre_Extremos(r.rect); }

bool TElementoGPS::Busca_Objetos_en(const TPuntoCoord& p, float radius, VectorP<TElementoGPS>& list) {
    bool below = false;
    // Each child is asked even after one has been found, as |= doesn't stop early. The element
    // itself is added only if nothing below it was hit, so the innermost ones win.
    for (int i = 0; i < Numero(); i++)
        if (TElementoGPS* child = ElemN(i)) below |= child->Busca_Objetos_en(p, radius, list);
    if (below || !Punto_Interior(p, radius)) return below;
    list.Anyade(this);
    return true;
}

int TElementoGPS::Click_Edit(TPuntoCoord&, long long&, TElementoGPS*, DString& message, unsigned short) {
    message = "";
    return 0;
}

// ---- Shown and changed

void TElementoGPS::Modifica_Visible(bool visible) {
    bits.visible = visible;
    // Comes after the bit is set, so that an override sees the new state. Load and UnLoad pass
    // through here as well.
    Visible_Modificado();
}
bool TElementoGPS::IsLoadChecked() const { return bits.visible; }
bool TElementoGPS::IsVisible() { return bits.visible; }
bool TElementoGPS::Load_Modificable() { return Visible_Modificable(); }
bool TElementoGPS::Load() {
    Modifica_Visible(true);
    return true;
}
bool TElementoGPS::UnLoad() {
    Modifica_Visible(false);
    return true;
}

void TElementoGPS::TeModifique(TeModifiqueParam* p) {
    // A read-only element also stops the way up: neither it nor its ancestors are marked for a
    // change below it.
    if (bits.solo_lectura) return;
    bits.modificado = true;
    ContentTouched(*this);
    if (padre) padre->TeModifique(p);
}
bool TElementoGPS::Modificado() const { return bits.modificado; }
// Children and ancestors keep their marks; whoever saves a whole file has to clear those as well.
void TElementoGPS::TeGuarde() {
    bits.modificado = bits.nuevo = false;
    ContentTouched(*this);
}

bool TElementoGPS::EsSoloLectura() const {
    for (const TElementoGPS* e = this; e; e = e->padre)
        if (e->bits.solo_lectura) return true;
    return false;
}

void TElementoGPS::Obten_Campos_Listas(TCampos& fields) { Obten_Campos_Props(fields); }

// ---- What the ancestors answer

TElementoGPS* TElementoGPS::GetPadre() { return padre; }
void TElementoGPS::SetPadre(TElementoGPS* e) { padre = e; }

bool TElementoGPS::SaveElement(TElementoGPS* e) { return padre && padre->SaveElement(e); }
bool TElementoGPS::DeleteElement(TElementoGPS* e, int interactive) {
    return padre && padre->DeleteElement(e, interactive);
}
bool TElementoGPS::IsReadOnlyElement(const TElementoGPS* e) const {
    return padre && padre->IsReadOnlyElement(e);
}
bool TElementoGPS::IsActiveElem(const TElementoGPS& e) const { return padre && padre->IsActiveElem(e); }
GroundHeights* TElementoGPS::Ground() const { return padre ? padre->Ground() : nullptr; }
void TElementoGPS::Post_DatosModificados(TElementoGPS* e) {
    if (padre) padre->Post_DatosModificados(e);
}

bool TElementoGPS::GetCoordProximityCenter(TPuntoCoord& p) {
    // From here on the parent is asked for through GetPadre(), not read from padre, so that kinds
    // which look their parent up anew, as TCoordsManager does, don't follow an old pointer.
    TElementoGPS* above = GetPadre();
    return above && above->GetCoordProximityCenter(p);
}
bool TElementoGPS::GetCurrentBearing(float& bearing) {
    TElementoGPS* above = GetPadre();
    return above && above->GetCurrentBearing(bearing);
}
bool TElementoGPS::GetTitulo(DString& text) {
    TElementoGPS* above = GetPadre();
    return above && above->GetTitulo(text);
}
bool TElementoGPS::IsRadar() {
    TElementoGPS* above = GetPadre();
    return above && above->IsRadar();
}
TStringNomFitx TElementoGPS::GetPathIcons() {
    TElementoGPS* above = GetPadre();
    return above ? above->GetPathIcons() : TStringNomFitx();
}
