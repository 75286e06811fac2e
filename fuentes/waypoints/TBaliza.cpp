// The waypoint's texts, copies and place in the tree of elements.
#include "waypoints/TBaliza.h"

#include <numbers>

#include "base/Meanwhile.h"
#include "base/UrlSchemes.h"
#include "drawing/TFontIG.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCamposXML.h"
#include "elements/fields/TValCampo.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizasBase.h"
#include "waypoints/TGeocache_Visits.h"
#include "waypoints/WaypointTools.h"

namespace {

// Sixteen bits: five for red, six for green, five for blue. The lowest bits are lost, so 200, 100,
// 50 comes back as 200, 100, 48.
uint16_t Packed(TColorIG c) { return uint16_t((c.Red() >> 3) << 11 | (c.Green() >> 2) << 5 | c.Blue() >> 3); }
TColorIG Unpacked(uint16_t c) { return {c >> 8 & 0xF8, c >> 3 & 0xFC, c << 3 & 0xF8}; }

DString ForDevices(DString text) {
    text.Elimina_Caracteres_128();
    text.A_Mayusculas();
    return text;
}

// "Start", "End"
const char* FlagName(bool start) { return start ? PtrIdiomaDef->Vuelos[12] : PtrIdiomaDef->Vuelos[13]; }
const char* FlagSymbol(bool start) { return start ? "Flag_green" : "Flag_red"; }

}  // namespace

// Colours and transparency are copied from the settings here, so a later change of settings leaves
// existing waypoints alone.
TBaliza::TBaliza(TElementoGPS* parent)
    : TElementoGPS(OBJ_Waypoint, parent),
      ColorFondo(Packed(Config->Balizas.Color_Fondo.GetValor())),
      ColorTexto(Packed(Config->Balizas.Color.GetValor())) {
    bits.visible = true;
    Coord.alt = kNoAltitude;
    Modo.Default();
    Modo.FondoTransp = Config->Balizas.Texto_Transp.GetValor();
}

// The copy has no parent; whoever puts it into a list must set one.
TBaliza::TBaliza(const TBaliza& other) : TElementoGPS(OBJ_Waypoint, nullptr) { *this = other; }

TBaliza::~TBaliza() {
    // They tell their ancestors that they go, while this is still a waypoint.
    Contenedor.reset();
    Polilinea.reset();
}

// The base's assignment isn't called, so this waypoint keeps its own parent and its place in the
// tree.
TBaliza& TBaliza::operator=(const TBaliza& other) {
    if (this == &other) return *this;
    bits.solo_lectura = other.bits.solo_lectura;
    bits.visible = other.bits.visible;
    std::array<const char*, TextCount> texts;
    // These point into the other waypoint's memory; Pack makes copies of them.
    for (int i = 0; i < TextCount; i++) texts[i] = other.GetSubString(i);
    Pack(texts);
    Coord = other.Coord;
    Modo = other.Modo;
    Temps = other.Temps;
    Codigo = other.Codigo;
    SubCodigo = other.SubCodigo;
    NivZoom = other.NivZoom;
    Radio = other.Radio;
    ColorFondo = other.ColorFondo;
    ColorTexto = other.ColorTexto;
    Categoria = other.Categoria;
    ForgetIcon();
    // Attachments are copied into a container that belongs to this waypoint, and the path below
    // likewise gets this one as its owner.
    if (other.Contenedor)
        *CreateContenedor() = *other.Contenedor;
    else
        Contenedor.reset();
    Polilinea = other.Polilinea ? CopyOfPath(*other.Polilinea, this) : nullptr;
    Fuente = other.Fuente ? std::make_unique<TFontIG>(*other.Fuente) : nullptr;
    return *this;
}

// Equal means the same name, wherever the two may lie.
bool TBaliza::operator==(const TBaliza& other) const { return nombre.View() == other.nombre.View(); }

bool TBaliza::Clonate(TParamsClonate& p) const {
    if (p.tipo != OBJ_Waypoint) return false;
    *static_cast<TBaliza*>(p.destino) = *this;
    // Without `all` the target isn't told that it changed, so telling is up to the caller.
    if (p.all) p.destino->TeModifique();
    return true;
}

// Takes over the looks and kind but not the name or place. A description already there stays, and
// so do attachments when the model has none.
void TBaliza::Importa_Props(const TBaliza& model) {
    Codigo = model.Codigo;
    SetSubString(Symbol, model.GetSubString(Symbol));
    if (!*GetSubString(Description)) SetSubString(Description, model.GetSubString(Description));
    NivZoom = model.NivZoom;
    ColorFondo = model.ColorFondo;
    ColorTexto = model.ColorTexto;
    Modo.FondoTransp = model.Modo.FondoTransp;
    Modo.Mostrar = model.Modo.Mostrar;
    Modo.Rumbo = model.Modo.Rumbo;
    Radio = model.Radio;
    Temps = model.Temps;
    if (model.Contenedor) *CreateContenedor() = *model.Contenedor;
}

// ---- Texts

const char* TBaliza::GetSubString(int text) const {
    if (text == Name) return nombre;
    // The first byte of texts_ is the number of the last text that isn't empty; the texts follow
    // from Description on, each ended by a zero. Anything beyond reads as empty. The pointer
    // returned is good only until the next Pack.
    if (!texts_ || text < 0 || text > texts_[0]) return "";
    const char* found = &texts_[1];
    while (--text) found += std::strlen(found) + 1;
    return found;
}

// Puts every text but the name into one block, without the empty ones at the end. With description
// "ab" and url "x", it holds 4, "ab", two empty texts and "x": 1 + 3 + 4 = 8 bytes. Null counts as
// empty.
void TBaliza::Pack(const std::array<const char*, TextCount>& texts) {
    std::array<size_t, TextCount> lengths{};
    size_t size = 0;
    int last = Name;
    for (int i = Description; i < TextCount; i++)
        if (texts[i] && *texts[i]) size += lengths[last = i] = std::strlen(texts[i]);
    // make_unique fills the block with zeros, so each text is already ended and the copying below
    // just steps over one byte.
    std::unique_ptr<char[]> block = size ? std::make_unique<char[]>(1 + size + last) : nullptr;
    if (char* to = block.get()) {
        *to++ = char(last);
        for (int i = Description; i <= last; i++) to = std::copy_n(texts[i], lengths[i], to) + 1;
    }
    if (texts[Name] != nombre.c_str()) nombre = texts[Name];
    // The old block goes only now, because the texts passed in may point into it.
    texts_ = std::move(block);
}

// Changes one text by packing all of them again. The name lives apart in `nombre`, and unknown
// numbers are ignored. Null empties a text.
void TBaliza::SetSubString(int text, const char* value) {
    if (text == Name) nombre = value;
    if (text <= Name || text >= TextCount) return;
    std::array<const char*, TextCount> texts;
    for (int i = 0; i < TextCount; i++) texts[i] = i == text ? value : GetSubString(i);
    // A comment that stood in for the description goes with it.
    if (text == Description && *GetSubString(Description) &&
        !std::strcmp(GetSubString(Description), texts[GpxComment]))
        texts[GpxComment] = nullptr;
    // And a link's text with the link.
    if (text == Url && *GetSubString(Url) && std::strcmp(GetSubString(Url), value ? value : ""))
        texts[LinkText] = nullptr;
    Pack(texts);
    // Done after packing, so that the icon is next looked for under the new symbol.
    if (text == Symbol || text == Overlay) ForgetIcon();
}

void TBaliza::SetAllSubStrings(const char* name, const char* description, const char* symbol,
                               const char* overlay, const char* url) {
    // The places not listed here are null, so texts beyond these five are emptied.
    Pack({name, description, symbol, overlay, url});
    ForgetIcon();
}

void TBaliza::SetURL(const char* url) {
    // An empty address, or one with a scheme or file reference, is kept as it is. Otherwise a
    // leading slash makes it a file, and anything else a web address.
    const bool whole = !url || !*url || HasScheme(url) || IsFileReference(url);
    SetSubString(Url, DString(whole ? "" : *url == '/' ? "file://" : "http://") << url);
}

void TBaliza::ForgetIcon() {
    Icono = nullptr;
    Modo.IconoFallido = false;
}

DString TBaliza::nom_curt_GPS(int) const { return ForDevices(nombre); }
DString TBaliza::descripcion_GPS() const { return ForDevices(TextOfHtml(GetSubString(Description))); }

void TBaliza::Set_Nombre_Altura_Brauniger() {
    constexpr int kLetters = 3;
    // A name that already has its altitude is longer than three letters, so a second call changes
    // nothing.
    if (nombre.strlen() > kLetters || Coord.alt < 0) return;
    const bool feet = Unidades.Unidad_Por_Defecto(MAG_Altitude) == UNI_Foot;
    // Tens of metres or hundreds of feet, to fit three digits: "AB" at 1234 metres becomes
    // "AB-123".
    const double steps = feet ? Unidades.Convierte_a_Usuario(Coord.alt, MAG_Altitude) / 100 : Coord.alt / 10;
    while (nombre.strlen() < kLetters) nombre.Texto() << '-';
    nombre.Texto() << DString().Dsprintf("%03d", int(steps));
}

// The listing's name wins over the waypoint's own only when there are GPX extensions with a main
// field; Nom__Elemento relies on this for a container to be there.
bool TBaliza::IsNamedByListing() const {
    return Contenedor && Contenedor->nombre_principal.strlen() && Contenedor->GetExtensionsGPX() &&
           CamposXML.Get_Campo_Main(OBJ_Waypoint, -1, Contenedor->GetExtensionsGPX()) != kNoField;
}

void TBaliza::Nom__Elemento(DString& text) {
    text = IsNamedByListing() ? Contenedor->nombre_principal.c_str() : nombre.c_str();
}

bool TBaliza::GetTitulo(DString& text) {
    Nom__Elemento(text);
    TElementoGPS::GetTitulo(text);
    return true;
}

// ---- Style and kind

TColorIG TBaliza::TextColour() const { return Unpacked(ColorTexto); }
TColorIG TBaliza::BackgroundColour() const { return Unpacked(ColorFondo); }
void TBaliza::SetTextColour(TColorIG colour) { ColorTexto = Packed(colour); }
void TBaliza::SetBackgroundColour(TColorIG colour) { ColorFondo = Packed(colour); }

// In radians, or -1 when the waypoint has no heading, so callers must test for a negative value
// first.
float TBaliza::GetRumbo() const {
    return Modo.Rumbo == Modo.kNoHeading
               ? -1
               : Modo.Rumbo * Modo.kDegreesPerHeading * std::numbers::pi_v<float> / 180;
}

bool TBaliza::IsGeoCache() const {
    const std::string_view symbol = GetSubString(Symbol);
    return symbol == "Closed Box" || symbol == "traditional cache" ||
           (Contenedor &&
            (Contenedor->Busca_ExtGPXtag("groundspeak:cache") || Contenedor->Busca_ExtGPXtag("cache")));
}

bool TBaliza::IsGeocacheFound() const { return geocache_visits.IsFound(nombre); }

// Looks for the text anywhere in the symbol's name. What matches the variant also matches the
// plain question, since the longer text contains the shorter.
bool TBaliza::IsNavionicsPOI(bool variant) const {
    return std::strstr(GetSubString(Symbol), variant ? "WPTNavionics0" : "WPTNavionics");
}

bool TBaliza::esDeRuta() const { return padre && (padre->Tipo() == OBJ_Track || padre->Tipo() == OBJ_Route); }

// Makes this waypoint's looks the settings that the constructor gives to new ones.
void TBaliza::Predeterminar() {
    auto& defaults = Config->Balizas;
    defaults.Simbolo = GetSubString(Symbol);
    defaults.Texto_Transp = bool(Modo.FondoTransp);
    defaults.Color_Fondo = int(BackgroundColour().color);
    defaults.Color = int(TextColour().color);
    defaults.PresentationMode = int(Modo.Mostrar);
    // A value that itself means "as in the settings" can't become the setting, so the former one
    // stays; the same goes for the text's position.
    if (Modo.FondoSimbolo != BackgroundDefault) defaults.WptBackgroundMode = int(Modo.FondoSimbolo);
    if (Modo.PosTexto != TextDefault) defaults.TextPos = int(Modo.PosTexto);
    if (Fuente) defaults.Fuente = *Fuente;
}

bool TBaliza::Asocia_Icono(const TDibIGyMask& icon, long long, const TPuntoCoord&) {
    if (Icono == &icon) return true;
    // Must come before Icono is set, because changing the symbol forgets the icon. The picture is
    // only pointed to, not owned, so it has to outlive this use.
    SetSubString(Symbol, icon.nom_fitx.nom_fitx_sinext());
    Icono = const_cast<TDibIGyMask*>(&icon);
    TeModifique();
    return true;
}

// ---- Attachments

TContenedor* TBaliza::CreateContenedor(TElementoGPS*) {
    if (!Contenedor) Contenedor = std::make_unique<TContenedor>(this);
    return Contenedor.get();
}

void TBaliza::DeleteContenedor() { Contenedor.reset(); }
void TBaliza::Elimina_Polilinea() { Polilinea.reset(); }
bool TBaliza::TieneHijos() const { return Contenedor && Contenedor->fitxers.Numero(); }
bool TBaliza::Saca_Hijo(TElementoGPS& child) { return Contenedor && Contenedor->Saca_Hijo(child); }

bool TBaliza::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || (Contenedor && Contenedor->Busca_Elemento_GPS(e));
}

// Adds to what `children` already holds and returns the total, not just the number added.
int TBaliza::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    if (!Contenedor) return children.Numero();
    for (TFitxCont& file : Contenedor->fitxers)
        if (!p || !p->withoutSymbols ||
            (file.tipo_fitx != TipoCont_Logo && file.tipo_fitx != TipoCont_Logo_Grande))
            children.Anyade(&file);
    return children.Numero();
}

bool TBaliza::Aceptas_Drag(TElementoGPS& e, bool copy) {
    return e.Tipo() == OBJ_AttachedFile || (copy && (e.Tipo() == OBJ_Photo || e.Tipo() == OBJ_LibraryIcon));
}

bool TBaliza::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (child.Tipo() == OBJ_AttachedFile) return CreateContenedor()->Inserta_Hijo(child, p, error);
    if (p.copia) return false;
    // A photo ends at the refusal below: its file is attached, but the element isn't taken in as a
    // child.
    if (child.Tipo() == OBJ_Photo) {  // only its file is taken
        CreateContenedor()->Anyade_Archivo(child.nombre, "", TipoCont_Default);
        TeModifique();
    }
    if (child.Tipo() != OBJ_Attachments) return false;
    // The waypoint becomes the owner of the child. The comparison matters, as resetting the
    // pointer to what it already holds would delete it.
    if (&child != Contenedor.get()) Contenedor.reset(static_cast<TContenedor*>(&child));
    Contenedor->SetPadre(this);
    TeModifique();
    return true;
}

// ---- Place and time

void TBaliza::TeModifique(TeModifiqueParam* p) {
    auto* list = dynamic_cast<TBalizasBase*>(padre);
    if (!list) return TElementoGPS::TeModifique(p);
    // The list hears which waypoint changed and then, while the base passes the change on, has
    // keepDerived_ set. The flag goes back when this call ends.
    list->WaypointChanged(*this);
    const Meanwhile kept(list->keepDerived_, true);
    TElementoGPS::TeModifique(p);
}

void TBaliza::Cambia_Datums_Todo(int from, int to) {
    Coord.Convierte_Datum(from, to);
    // The path must move to the new datum together with the point, or the two would drift apart.
    if (Polilinea) Polilinea->Cambia_Datums_Todo(from, to);
}

bool TBaliza::Desplaza_a(TPuntoCoord& to, int, EMoveFlags flags) {
    if (flags & DESPL_Try) return true;
    // Worked out before Coord is overwritten. A place without altitude, below -999, leaves the old
    // one: a waypoint at 850 metres dragged over the map stays at 850.
    const float altitude = Coord.alt >= 0 && to.alt < -999 ? Coord.alt : to.alt;
    Coord = to;
    Coord.alt = altitude;
    TeModifique();
    return true;
}

// Grows the rectangle by the waypoint's radius too, or by the default one when it has none, and
// not just to its point.
bool TBaliza::Incre_Extremos(TRectCoord& r) {
    r.Incrementa(Coord,
                 Radio.AsFloat() > 0 ? Radio.AsFloat() : Config->Rutas.Radio_Default_Balizas_Ruta.GetValor());
    return true;
}

bool TBaliza::GetCoordsView(int, TPuntoCoord& p, float& heading, bool& unturned, float& speed,
                            EPreferedPosView& place, int, float& zoom) {
    constexpr float kNoHeading = -10;
    p = Coord;
    heading = kNoHeading;
    unturned = true;
    place = POSV_Centre;
    speed = zoom = -1;
    return true;
}

bool TBaliza::Valida(DString& error) {
    // "Error in Coordinates"
    if (!Coord.Rellenado()) error = PtrIdiomaDef->DudazUZI[24272];
    return Coord.Rellenado();
}

bool TBaliza::GetElemTime(TTempsUTC& t) {
    t = TTemps(Temps);
    return t.Es_Valido();
}

bool TBaliza::SetElemTime(TTempsUTC& t, int mode) {
    enum { Date = 1, TimeOfDay = 2, OnlyAsk = 4 };
    if (bits.solo_lectura) return false;
    // Only asks whether the time could be set, so nothing changes; a read-only waypoint has
    // already refused.
    if (mode & OnlyAsk) return true;
    if (!(mode & Date)) return false;
    TTemps changed = t;
    // With a new date alone, the time of day stays: 09:30 remains 09:30 on the new day.
    if (!(mode & TimeOfDay)) changed.Set_Hora(TTemps(Temps));
    Temps = changed;
    TeModifique();
    return true;
}

// ---- The rest

void TBaliza::Vacia() {
    DeleteStrings();
    Codigo = -1;
}

// Place and link don't count, so a waypoint with nothing but coordinates is empty.
bool TBaliza::Es_Vacio() const {
    return !TieneHijos() && !nombre.strlen() && !*GetSubString(Description) && !*GetSubString(Symbol) &&
           !*GetSubString(Overlay);
}

int TBaliza::Dragable(int, int) { return FreeToCopy() ? DragMoves : DragRefused; }
int TBaliza::PuedeCopiarCortarPegarBorrar() { return AllEditCommands; }

size_t TBaliza::MemoriaUsada() {
    size_t bytes = sizeof *this + (Fuente ? sizeof *Fuente : 0);
    for (int i = 0; i < TextCount; i++) bytes += std::strlen(GetSubString(i));
    return bytes + (Polilinea ? Polilinea->MemoriaUsada() : 0) +
           (Contenedor ? Contenedor->MemoriaUsada() : 0);
}

// Dresses the waypoint up as a start or end flag, hidden at first. flagName_ remembers the name
// given, for EsInioFin to compare.
void TRkBaliza::SetInioFin(bool start) {
    InioFin = start ? Start : End;
    nombre = flagName_ = FlagName(start);
    SetSubString(Symbol, FlagSymbol(start));
    Modo.FondoSimbolo = BackgroundPin;
    bits.visible = false;
}

// Once renamed or given another symbol, it no longer counts as a flag. The comparison is with the
// name given at the time, so a later change of language doesn't matter.
bool TRkBaliza::EsInioFin() const {
    const bool start = InioFin == Start;
    return InioFin != Plain && nombre.View() == flagName_ &&
           !std::strcmp(GetSubString(Symbol), FlagSymbol(start));
}
