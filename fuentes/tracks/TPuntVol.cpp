/*
 * Stores a track point compactly and keeps what hangs on it consistent. Values that few points
 * have lie in one block, created by the first setter that needs it and freed once everything in it
 * is back at its default. Copies duplicate the block, moves hand it over and then correct the
 * parent pointers of the waypoint and of the section's files. The waypoint carries name, symbol
 * and attachments; it takes over the point's time and usually its position, and the element
 * functions forward to it.
 */
#include "tracks/TPuntVol.h"

#include <cmath>

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/TrackPoints.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"

static_assert(sizeof(TPuntVol) <= 104, "kept by the million");

namespace {

// The span of 127 kelvins makes 254 half-kelvin steps, so the highest valid step is 254 and 255
// stays free for kNoReading.
constexpr float kLowestKelvin = 243.15f, kHighestKelvin = 370.15f;
constexpr int kTenthsInStep = 5;  // `Temperatura` counts half kelvins

// Nothing of a track's figures follows from the waypoints of its points.
class PointWaypoint : public TRkBaliza {
public:
    using TRkBaliza::TRkBaliza;

    // The caller's parameter is replaced by one that depends on the parent: a waypoint listed by
    // its track reports that no figures change, while one that still hangs on its point, or on
    // nothing, asks for a later recalculation.
    void TeModifique(TeModifiqueParam*) override {
        const bool listed = padre && padre->Tipo() == OBJ_Track;
        TeModifiqueParam change{listed ? TVolGPS::kNoFigureChanges : TVolGPS::kRecalculateLater};
        TRkBaliza::TeModifique(&change);
    }
};

}  // namespace

AltitudeSource ChosenAltitudeSource() {
    enum { kBarometric = 0, kByEdition = 2 };
    const int mode = Config->Tracks.Altitude_Mode_Baro_GPS_2;
    // Modes other than these two give GPS.
    const bool barometric = mode == kBarometric || (mode == kByEdition && Registro.EsVarnoGPS_Ulsen());
    return barometric ? AltitudeSource::Barometric : AltitudeSource::Gps;
}

// ---- Sections

TDatosTramoTrack::TDatosTramoTrack() = default;
// Defined here because the header only declares TContenedor, and unique_ptr needs the complete
// type to delete it.
TDatosTramoTrack::~TDatosTramoTrack() = default;

TDatosTramoTrack::TDatosTramoTrack(const TDatosTramoTrack& other)
    : Color(other.Color),
      Nombre(other.Nombre),
      AnchoPx(other.AnchoPx),
      AnchoM(other.AnchoM),
      TipoLinea(other.TipoLinea) {
    if (!other.Contenedor) return;
    // The copied files have no parent yet; SetSectionData() gives them that of the receiving
    // point.
    Contenedor = std::make_unique<TContenedor>(nullptr);
    *Contenedor = *other.Contenedor;
}

// The tests follow the defaults: a width of 0 still counts as unset, but line type 0 is a real
// choice. A container counts even when it is empty.
bool TDatosTramoTrack::IsSet() const {
    return Color != kNoColour || Nombre.strlen() || AnchoPx > 0 || AnchoM > 0 || TipoLinea >= 0 || Contenedor;
}

size_t TDatosTramoTrack::MemoriaUsada() const {
    return sizeof *this + Nombre.strlen() + (Contenedor ? Contenedor->MemoriaUsada() : 0);
}

// ---- Making, copying and moving

// What is attached to a section tells the track when it goes. The point may be in another one by now, or in
// none.
static void KeepParentOfAttachments(const TPuntVol& point) {
    const TDatosTramoTrack* const section = point.DatosTramo();
    if (section && section->Contenedor) section->Contenedor->SetPadre(point.padre);
}

TPuntVol::Rare::Rare() = default;
TPuntVol::Rare::~Rare() = default;

// This lies above the -999 limit, so Altura() of a new point answers -1 and not kNoAltitude.
TPuntVol::TPuntVol(TElementoGPS* parent) : TElementoGPS(OBJ_TrackPoint, parent) { Coord.alt = -1; }

// With a null parent, the assignment takes over the parent of `other`.
TPuntVol::TPuntVol(TElementoGPS* parent, const TPuntVol& other) : TPuntVol(parent) { *this = other; }

TPuntVol::TPuntVol(TPuntVol&& other) noexcept
    : TElementoGPS(std::move(other)), rare_(std::move(other.rare_)) {
    CopyValues(other);
    // The waypoint itself stays where it was in memory, but its parent pointer may still lead to
    // the old point.
    VectorQ_ReAllocked();
}

TPuntVol& TPuntVol::operator=(TPuntVol&& other) noexcept {
    if (this == &other) return *this;
    // Has to happen while `padre` and `rare_` are still the old ones: the parent may list this
    // waypoint, and overwriting the block would delete it without telling the parent.
    QuitaContenedor();
    TElementoGPS* const parent = padre;
    TElementoGPS::operator=(std::move(other));
    // A point that already belongs to a track stays there; only one without a parent takes that of
    // the source.
    if (parent) padre = parent;
    CopyValues(other);
    rare_ = std::move(other.rare_);
    VectorQ_ReAllocked();
    return *this;
}

TPuntVol& TPuntVol::operator=(const TPuntVol& other) {
    if (this == &other) return *this;
    if (!padre) padre = other.padre;
    CopyValues(other);
    if (rare_ || other.rare_) CopyRare(other);
    return *this;
}

TPuntVol::~TPuntVol() {
    // Both calls must run before the members are destroyed, as the files and the waypoint still
    // have to reach a living parent when they go.
    KeepParentOfAttachments(*this);
    QuitaContenedor();
}

// Copying and moving both rely on this list, so a new plain member must be added here or it is
// lost whenever a track's points move.
void TPuntVol::CopyValues(const TPuntVol& other) {
    Coord = other.Coord, Estado = other.Estado, Temps = other.Temps, DistAcum = other.DistAcum;
    AlturaSuelo = other.AlturaSuelo, AlturaGPS = other.AlturaGPS, AlturaBaro = other.AlturaBaro;
    VelSuelo = other.VelSuelo, Vario = other.Vario;
    Pulso = other.Pulso, Cadencia = other.Cadencia, VelRPM = other.VelRPM, Temperatura = other.Temperatura;
}

void TPuntVol::CopyRare(const TPuntVol& other) {
    if (const TRkBaliza* waypoint = other.Baliza()) {
        CreateWaypoint() = *waypoint;
    } else {
        // This may free the whole block, which is why `rare_` is tested again below.
        QuitaContenedor();
    }
    if (other.ExtraCampos())
        CreateExtraFields() = *other.ExtraCampos();
    else if (rare_)
        rare_->fields.reset();
    // Resetting the extra fields above leaves the block in place; this call frees it if nothing
    // else is in use.
    SetSectionData(other.DatosTramo() ? std::make_unique<TDatosTramoTrack>(*other.DatosTramo()) : nullptr);
    SetAirSpeed(other.VelAire(), other.HasDerivedAirSpeed());
    SetWind(other.VelViento(), other.DirViento(), other.HasDerivedWind());
    SetDistanceSoFar2(other.DistAcum2()), SetAccelerations(other.Aceleraciones());
}

// Assigning a fresh point removes waypoint, section and extra fields in the regular way and keeps
// the parent. The altitude isn't carried over, so it returns to -1.
void TPuntVol::InitNULL() {
    TPuntVol fresh;
    fresh.Coord.lon = Coord.lon, fresh.Coord.lat = Coord.lat;
    fresh.Temps = Temps, fresh.Estado.LetraIGC = Estado.LetraIGC;
    *this = fresh;
}

bool TPuntVol::Clonate(TParamsClonate& p) const {
    if (p.tipo != OBJ_TrackPoint) return false;
    *static_cast<TPuntVol*>(p.destino) = *this;
    return true;
}

// A waypoint that the track lists is the track's child.
void TPuntVol::VectorQ_ReAllocked() {
    KeepParentOfAttachments(*this);
    // When the parents are equal, the track lists the waypoint and nothing has to change.
    // Otherwise its parent is the point, whose address may be new.
    if (TRkBaliza* waypoint = Baliza(); waypoint && waypoint->padre != padre) waypoint->SetPadre(this);
}

size_t TPuntVol::MemoriaUsada() {
    if (!rare_) return sizeof *this;
    return sizeof *this + sizeof(Rare) + (ExtraCampos() ? ExtraCampos()->MemoriaUsada() : 0) +
           (Baliza() ? Baliza()->MemoriaUsada() : 0) + (DatosTramo() ? DatosTramo()->MemoriaUsada() : 0);
}

// ---- What few points have

TPuntVol::Rare& TPuntVol::MakeRare() {
    if (!rare_) rare_ = std::make_unique<Rare>();
    return *rare_;
}

// A new member of Rare must be tested here against its default, or its value vanishes with the
// next setter. The two `derived` flags need no test, since their setters keep them only beside a
// value other than 0. References into the block don't survive this call.
void TPuntVol::DropUnusedRare() {
    if (rare_ && !rare_->section && !rare_->waypoint && !rare_->fields && rare_->acceleration.norma2() == 0 &&
        rare_->air_speed == 0 && rare_->wind_speed == 0 && rare_->wind_direction == 0 &&
        rare_->route_distance == -1)
        rare_.reset();
}

void TPuntVol::SetAirSpeed(float speed, bool derived) {
    derived = derived && speed != 0;
    // Leaves before MakeRare(), so setting 0 on a point without a block allocates nothing.
    if (speed == VelAire() && derived == HasDerivedAirSpeed()) return;
    MakeRare().air_speed = speed, rare_->derived_air_speed = derived;
    DropUnusedRare();
}

void TPuntVol::SetWind(float speed, int degrees, bool derived) {
    derived = derived && (speed != 0 || degrees != 0);
    if (speed == VelViento() && degrees == DirViento() && derived == HasDerivedWind()) return;
    MakeRare().wind_speed = speed, rare_->wind_direction = degrees, rare_->derived_wind = derived;
    DropUnusedRare();
}

void TPuntVol::SetDistanceSoFar2(float metres) {
    if (metres != DistAcum2()) MakeRare().route_distance = metres, DropUnusedRare();
}

void TPuntVol::SetAccelerations(const vector3D& acceleration) {
    // An existing block is written even with zeros, to clear an earlier acceleration.
    if (rare_ || acceleration.norma2() != 0) MakeRare().acceleration = acceleration, DropUnusedRare();
}

TDatosTramoTrack& TPuntVol::CreateSectionData() {
    // The new section stays although nothing in it is set, because DropUnusedRare() looks only at
    // the pointer.
    if (!DatosTramo()) SetSectionData(std::make_unique<TDatosTramoTrack>());
    return *DatosTramo();
}

void TPuntVol::SetSectionData(std::unique_ptr<TDatosTramoTrack> section) {
    if (!section && !rare_) return;
    // The files belong to the track and not to the point, so they needn't be corrected each time
    // the point moves within it.
    if (section && section->Contenedor) section->Contenedor->SetPadre(padre);
    MakeRare().section = std::move(section);
    DropUnusedRare();
}

std::unique_ptr<TDatosTramoTrack> TPuntVol::TakeSectionData() {
    if (!rare_) return nullptr;
    auto section = std::move(rare_->section);
    DropUnusedRare();
    return section;
}

TDatosExtraCampos& TPuntVol::CreateExtraFields() {
    if (!ExtraCampos()) MakeRare().fields = std::make_unique<TDatosExtraCampos>(nullptr);
    return *ExtraCampos();
}

// ---- Sensors, altitudes, time and place

float TPuntVol::GetTemperatura() const {
    return TieneTemperatura() ? float(Temperatura * kTenthsInStep + Estado.tenths) / 10 + kLowestKelvin : -1;
}

void TPuntVol::SetHRMPulso(int beats) {
    // Stored as beats above 30: 150 becomes 120, and 284 becomes 254, the last value below
    // kNoReading.
    Pulso = beats > kLowestPulse && beats < kLowestPulse + kNoReading ? uint8_t(beats - kLowestPulse)
                                                                      : kNoReading;
}

void TPuntVol::SetRPMCadencia(int rpm) {
    Cadencia = rpm >= 0 && rpm < kNoReading ? uint8_t(rpm) : kNoReading;
}

uint8_t TPuntVol::SetRPMVelocidad(float speed) {
    // Stored in quarters, rounded down: 12.3 becomes 49 and reads back as 12.25. The limit of 63
    // gives 252, clear of kNoReading.
    return VelRPM = speed >= 0 && speed <= 63 ? uint8_t(speed * 4) : kNoReading;
}

void TPuntVol::SetTemperatura(float kelvin) {
    const bool fits = kelvin >= kLowestKelvin && kelvin <= kHighestKelvin;
    // For 293.45 K this gives 503 tenths, stored as step 100 with 3 left over. Out of range it
    // gives 1275, which is step 255, kNoReading, with nothing left over.
    const int tenths = fits ? int(std::lround((kelvin - kLowestKelvin) * 10)) : kNoReading * kTenthsInStep;
    Temperatura = uint8_t(tenths / kTenthsInStep), Estado.tenths = tenths % kTenthsInStep;
}

void TPuntVol::SetAlturaGPSBaro(float gps, float baro) {
    AlturaGPS = gps, AlturaBaro = baro;
    // Altura() falls back on this altitude when neither source has one, so an old value would
    // otherwise survive.
    Coord.alt = TBaliza::kNoAltitude;
    Coord.alt = Altura();
}

TDifTemps Hora_Local_Vol(const TPuntVol* point) {
    const auto* track = dynamic_cast<const TVolGPS*>(point->padre);
    return track ? track->Hora_Local_Vol() : TDifTemps();
}

TTemps TPuntVol::GetTime(bool local) const {
    return local ? TTemps(TTempsLocal(Temps, Hora_Local_Vol(this))) : TTemps(Temps);
}

void TPuntVol::SetTime(const TTemps& t, bool local) {
    Temps = t;
    // The offset is UTC minus local time: two hours ahead of UTC it is -2 h, and 14:00 local
    // becomes 12:00. A null time isn't shifted, so it stays null.
    if (local && !t.Es_NULL()) Temps += Hora_Local_Vol(this);
}

void MoveWaypointToPoint(TPuntVol& point) {
    TRkBaliza* waypoint = point.Baliza();
    if (!waypoint) return;
    waypoint->Coord = point.Coord;
    // Without satellites only a barometer tells it.
    if (!point.Estado.valid_altitude && point.Coord.alt == 0 && point.AlturaBaro > -999)
        waypoint->Coord.alt = point.AlturaBaro;
    waypoint->Temps = point.Temps;
}

// `from` is where the point was before it moved. A waypoint that was exactly there follows; one
// placed elsewhere keeps its place and takes only the time.
void TakeWaypointAlong(TPuntVol& point, const TPuntoCoord& from) {
    TRkBaliza* waypoint = point.Baliza();
    if (waypoint && waypoint->Coord == from) return MoveWaypointToPoint(point);
    if (waypoint) waypoint->Temps = point.Temps;
}

void TPuntVol::Set_Pos(const TPuntoCoord& c) {
    Coord = c;
    // The ground altitude belonged to the old place.
    AlturaSuelo = -1;
    if (c.alt > -9998) SetAltura(c.alt);
    MoveWaypointToPoint(*this);
}

void TPuntVol::Set_Coord_PorDefecto() {
    Coord.Set_UTM("31T", 500000, 4500000);
    Coord.alt = TBaliza::kNoAltitude;
}

bool TPuntVol::VerificaValores() {
    const bool plausible = Coord.Verifica_NoAberrante();
    // The flag is only ever cleared here; a plausible position doesn't restore it.
    if (!plausible) Estado.valid_fix = false;
    return plausible;
}

bool TPuntVol::Desplaza_Todo(const vector2D& metres, float gps, float baro, const TDifTemps& time) {
    // Must be asked before the shifts. Without a recorded altitude, the coordinate holds the only
    // one and takes the GPS shift; otherwise it is chosen anew from the shifted pair. With 1000
    // and 980 m moved by 10 and -5, that is 1010 or 975.
    const bool only_in_coordinate = AlturaGPS <= -999 && AlturaBaro <= -999;
    const TPuntoCoord from = Coord;
    float altitude = Coord.alt;
    if (metres.norma2() > 0 && Coord.Rellenado()) Coord.Efectua_Offset({metres, 0}), AlturaSuelo = -1;
    if (AlturaGPS > -999) AlturaGPS += gps;
    if (AlturaBaro > -999) AlturaBaro += baro;
    if (altitude >= -999) altitude += gps;
    Coord.alt = only_in_coordinate ? altitude : Altura();
    Temps += time;
    TakeWaypointAlong(*this, from);
    return true;
}

bool TPuntVol::Desplaza_a(TPuntoCoord& c, int, EMoveFlags flags) {
    // The move is left to the parent, which knows the point by its index; a point without a parent
    // can't be moved this way.
    const int index = padre ? padre->Indice_Subobjeto(this) : -1;
    return index >= 0 && padre->Desplaza_a(c, index, flags);
}

void TPuntVol::Cambia_Datums_Todo(int from, int to) {
    if (Coord.Rellenado()) Coord.Convierte_Datum(from, to);
    if (Baliza()) Baliza()->Cambia_Datums_Todo(from, to);
}

bool TPuntVol::Incre_Extremos(TRectCoord& r) {
    r.Incrementa(Coord);
    return true;
}

// ---- The attached waypoint

TRkBaliza& TPuntVol::CreateWaypoint() {
    if (!Baliza()) {
        // The point is the parent until the track lists the waypoint.
        MakeRare().waypoint = std::make_unique<PointWaypoint>(this);
        Baliza()->Contenedor = std::make_unique<TContenedor>(Baliza());
        MoveWaypointToPoint(*this);
    }
    return *Baliza();
}

TContenedor* TPuntVol::CreateContenedor(TElementoGPS*) { return CreateWaypoint().CreateContenedor(nullptr); }

// Asking for the attachments of a point without a waypoint creates nothing, unlike
// CreateContenedor().
TContenedor* TPuntVol::GetContenedor(int) { return Baliza() ? CreateContenedor() : nullptr; }

void TPuntVol::QuitaContenedor() {
    if (!Baliza()) return;
    // Taken out of the block first, so that the point has no waypoint any more if the parent calls
    // back during the removal. It is deleted at the end of this function.
    const std::unique_ptr<TRkBaliza> waypoint = std::move(rare_->waypoint);
    if (waypoint->padre == this) waypoint->padre = padre;
    if (waypoint->padre) waypoint->padre->Saca_Hijo_Destr(*waypoint);
    DropUnusedRare();
}

void TPuntVol::MueveContenedor(TPuntVol& from, TPuntVol& to) {
    // Also covers `from` and `to` being the same point.
    if (!from.Baliza() || to.Baliza()) return;
    to.MakeRare().waypoint = std::move(from.rare_->waypoint);
    from.DropUnusedRare();
    to.VectorQ_ReAllocked();
    MoveWaypointToPoint(to);
}

void TPuntVol::Asocia_Baliza(const TBaliza& model) {
    TRkBaliza& waypoint = CreateWaypoint();
    // Assigns only the TBaliza part of the waypoint.
    static_cast<TBaliza&>(waypoint) = model;
    waypoint.InioFin = TRkBaliza::Plain;
}

void TPuntVol::Asocia_Icono_Descr(const char* pack, const char* icon, const DString& description) {
    TStringNomFitx path;
    if (icon && *icon) {
        path = TStringNomFitx::Ret_Path_Exe();
        path << "symbols" << pack << icon;
        path.Texto() << ".bmp";
    }
    Asocia_Icono_Descr(path, description);
}

void TPuntVol::Asocia_Icono_Descr(const TStringNomFitx& icon, const DString& description) {
    // With no icon, text or files, nothing is left to carry, so the waypoint goes. Testing
    // Baliza() first avoids creating one just to delete it.
    if (!icon.strlen() && !description.strlen() && (!Baliza() || !GetContenedor()->fitxers.Numero()))
        return QuitaContenedor();
    TRkBaliza& waypoint = CreateWaypoint();
    // A start or end mark that is given an icon or text becomes an ordinary waypoint, and is made
    // visible.
    if (std::exchange(waypoint.InioFin, TRkBaliza::Plain) != TRkBaliza::Plain) waypoint.bits.visible = true;
    waypoint.SetSubString(TBaliza::Symbol, icon);
    waypoint.SetSubString(TBaliza::Name, description);
    waypoint.Verifica_Carga_DIB();
}

bool TPuntVol::Asocia_Icono(const TDibIGyMask& icon, long long, const TPuntoCoord&) {
    Asocia_Icono_Descr(icon.nom_fitx, PointComment(*this));
    TeModifique();
    return true;
}

void TPuntVol::OldContenedor_to_Baliza() {
    const TFitxCont* logo = Baliza() ? GetContenedor()->F_Busca_Tipo(TipoCont_Logo, false) : nullptr;
    if (!logo) return;
    Baliza()->SetSubString(TBaliza::Symbol, logo->nombre);
    Baliza()->SetSubString(TBaliza::Name, logo->comentario);
    // Comes last, because `logo` points into this list.
    GetContenedor()->fitxers.EliminaP(logo);
}

void TPuntVol::Baliza_to_OldContenedor_Logo(TFitxCont& logo) const {
    logo.tipo_fitx = TipoCont_Logo;
    logo.nombre = Baliza() ? Baliza()->GetSubString(TBaliza::Symbol) : "";
    logo.comentario = Baliza() ? Baliza()->GetSubString(TBaliza::Name) : "";
}

bool TPuntVol::Lee_Contenedor(const DString& line, TElementoGPS* owner, bool of_section) {
    if (of_section) {
        if (!DatosTramo()) return false;
        std::unique_ptr<TContenedor>& files = DatosTramo()->Contenedor;
        const bool is_new = !files;
        if (is_new) files = std::make_unique<TContenedor>(owner);
        const bool understood = files->Lee_Linea_WPT_TRK_IGC(line);
        // A line that isn't understood leaves no empty container behind, which IsSet() would count
        // as a choice.
        if (is_new && !understood) files.reset();
        return understood;
    }
    // Has to be asked before CreateContenedor() makes the waypoint.
    const bool is_new = !Baliza();
    const bool understood = CreateContenedor()->Lee_Linea_WPT_TRK_IGC(line);
    if (is_new) understood ? OldContenedor_to_Baliza() : QuitaContenedor();
    if (is_new && understood) TakePlaceBeside(*this, line.View());
    return understood;
}

// A start or end mark with files attached no longer counts as a mere mark, so PointComment() and
// the signature take its text into account.
bool IsEndMark(const TPuntVol& point) {
    const TRkBaliza* waypoint = point.Baliza();
    return waypoint && waypoint->InioFin != TRkBaliza::Plain && waypoint->EsInioFin() &&
           !(waypoint->Contenedor && waypoint->Contenedor->fitxers.Numero());
}

DString PointComment(const TPuntVol& point) {
    const TRkBaliza* waypoint = point.Baliza();
    if (!waypoint || IsEndMark(point)) return {};
    const DString name = waypoint->GetSubString(TBaliza::Name);
    // The waypoint's own name goes first; the comment of its files only stands in when that is
    // empty.
    return name.strlen() || !waypoint->Contenedor ? name : waypoint->Contenedor->Comentario();
}

// ---- As an element

void TPuntVol::Nom__Elemento(DString& text) {
    text = "";
    if (Baliza()) GetContenedor()->Nom__Elemento(text);
    if (!text.strlen()) text = PtrIdiomaDef->Vuelos[301];  // "Track point"
}

TDibIG* TPuntVol::GetIcon(int& index, TStringNomFitx& file) {
    TDibIG* picture = Baliza() ? GetContenedor()->GetIcon(index, file) : nullptr;
    // The symbol is tried after the picture of the attachments, and not for end marks, which get
    // the standard point icon instead.
    if (!picture && Baliza() && !IsEndMark(*this) && Baliza()->Verifica_Carga_DIB())
        picture = Baliza()->Icono;
    if (!picture) index = kIconPoint, file = "";
    return picture;
}

int TPuntVol::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    return Baliza() ? Baliza()->ObtenHijos_Adv(children, p) : 0;
}

bool TPuntVol::TieneHijos() const { return Baliza() && Baliza()->TieneHijos(); }

bool TPuntVol::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    // The waypoint is created last in this chain, so a refused child leaves none behind.
    return !p.copia && child.Tipo() == OBJ_Attachments && CreateWaypoint().Inserta_Hijo(child, p, error);
}

bool TPuntVol::Saca_Hijo(TElementoGPS& child) {
    if (&child != Baliza()) return false;
    if (child.padre && child.padre != this) child.padre->Saca_Hijo_Destr(child);
    // The waypoint isn't deleted: ownership passes to the caller, with the point's parent as its
    // parent.
    rare_->waypoint.release()->SetPadre(padre);
    DropUnusedRare();
    return true;
}

int TPuntVol::Dragable(int mode, int) {
    constexpr int kOfItsWaypoint = 1, kMovable = 3;
    // A read-only point gives 0 in every mode; mode 1 also needs a waypoint.
    return EsSoloLectura() || (mode == kOfItsWaypoint && !Baliza()) ? 0 : kMovable;
}

bool TPuntVol::Aceptas_Drag(TElementoGPS& e, bool drop) {
    return drop && (e.Tipo() == OBJ_Photo || e.Tipo() == OBJ_LibraryIcon);
}

int TPuntVol::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_ZoomToElement);
    menu.Anyade_Comanda(CMD_Properties);
    return true;
}
