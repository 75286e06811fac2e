// A track as an element: its life and its names.
#include "tracks/TVolGPS.h"

#include <cmath>

#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/filetypes/NamesToSave.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/TrackContent.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/XmlNames.h"
#include "formats/igc/IgcSignature.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/WrittenPoints.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/TBasedatosDespegues.h"
#include "waypoints/routes/TRuta.h"

namespace {

bool HasExtension(const TStringNomFitx& name, std::initializer_list<const char*> extensions) {
    return std::ranges::any_of(extensions,
                               [&](const char* extension) { return name.es_extension(extension); });
}

// Takes no lock itself; PreDelete and Vacia hold a TThreadBlockElem around it.
void DeletePoints(TVolGPS& track) {
    track.ClearWaypoints();
    track.tramos->Vacia();
    track.puntos.Vacia();
    track.recalcular = true;
    track.Cache().Changed(false);
}

}  // namespace

TVolGPS::TVolGPS(TElementoGPS* parent)
    : TTrackRutaBase(OBJ_Track, parent),
      tramos(std::make_unique<TListaTramosVol>()),
      cache_(std::make_unique<TrackCache>()) {
    ownsWaypoints = false;
    bits.expandido = bits.nuevo = false;
    Set_Color_Aleatorio();
    const auto& live = Config->TiempoReal;
    peso = live.Peso_Piloto + live.Peso_Equipamiento;
    edad = live.Edad_Piloto, sexo = live.Sexo_Piloto, vo2max = live.VO2max_Piloto;
    // Each category in the range gets an entry, including the three that are left without a
    // default value.
    for (int field = TCategoria::kFirst; field <= TCategoria::kLast; field++) {
        TCategoria category{TEnumCampo(field)};
        // How good and how hard it was, and whether it led back, is for its user to say.
        if (field != CAMPO_CategoryDifficulty && field != CAMPO_CategoryRating &&
            field != CAMPO_CategoryCircular)
            category.Set_Default_Value();
        categorias.Anyade(category);
    }
    cache_->Changed(false);
}

TVolGPS::~TVolGPS() {
    DeletePoints(*this);
    tarea.reset();
    TTablaLinksElemGPS::Deleted(this);
}

void TVolGPS::PreDelete() {
    // Reported before the block is taken and the points go. The destructor reports it too, which
    // covers a track destroyed without PreDelete.
    TTablaLinksElemGPS::Deleted(this);
    TThreadBlockElem block(*this, true, "TVolGPS::PreDelete");
    DeletePoints(*this);
    TElementoGPS::PreDelete();
}

void TVolGPS::Vacia() {
    TThreadBlockElem block(*this, true, "TVolGPS::Vacia");
    DeletePoints(*this);
    nombre_corto = "", comentarios = "";
    TElementoGPS::Vacia();
}

// For changes that leave the figures valid, such as the pilot's name. It calls the base class
// directly, as the track's own TeModifique would start a recalculation.
void TVolGPS::MarkModified() {
    cache_->edited_since = true;
    DropOutdatedSignature();
    cache_->Changed(true);
    TElementoGPS::TeModifique();
}

// Call it once the points are in the file, as it drops the edited mark. A live track written with
// 500 points that grows to 520 still answers 500 in PointsInFile.
void MarkWritten(TVolGPS& track) {
    track.Cache().edited_since = false;
    track.Cache().points_in_file = track.NumeroPuntos();
    // The time of the last point, not of the clock. A track without points keeps the earlier
    // value.
    if (track.NumeroPuntos()) track.ultimo_guardado = TTemps(track.puntos.Last().Temps);
    FileStamps::Remember(track.nombre);
}

int PointsInFile(const TVolGPS& track) { return track.Cache().points_in_file; }
bool EditedSinceWritten(const TVolGPS& track) { return track.Cache().edited_since; }

void TVolGPS::TeModifique(TeModifiqueParam* p) {
    // No parameter means no flags: the figures count as changed and are recalculated at once.
    const int flags = p ? p->flags : 0;
    if (flags & kNoFigureChanges) return MarkModified();
    cache_->edited_since = true;
    if (texto_firmado.strlen() && !signed_points) CancelaFirmaIGC_Borrando();
    DropOutdatedSignature();
    TElementoGPS::TeModifique(p);
    recalcular = true;
    cache_->Changed(false);
    // Comes last, after the cache has been told and `recalcular` is set. With kRecalculateLater
    // that mark stays set and the caller gets the track with its figures still outstanding.
    if (!(flags & kRecalculateLater)) Recalculate();
}

bool TVolGPS::UnLoad() {
    // Done before the deletion, because the track may no longer exist afterwards.
    if (en_vivo) Config->MayContinueTrack = false;
    const bool gone = DeleteElement(this, true);
    // Members may be touched only if the deletion didn't happen; after a success, just the local
    // answer is used.
    if (!gone) bits.visible = true;
    return gone;
}

int TVolGPS::PuedeCopiarCortarPegarBorrar() {
    constexpr int kAllFour = 15;
    return kAllFour;
}

size_t TVolGPS::MemoriaUsada() {
    size_t bytes = sizeof *this + sizeof *cache_ + cache_->boxes.Bytes();
    for (TPuntVol& point : puntos) bytes += point.MemoriaUsada();
    return bytes;
}

bool TVolGPS::GetElemTime(TTempsUTC& t) {
    t = Hora__Salida();
    return t.Es_Valido();
}

TPuntoCoord* TVolGPS::CoordPtr(int i) {
    // -1 asks for the first point that has coordinates. Any other index must exist, or the answer
    // is null. The pointer leads into the track's own points and is good only as long as they are.
    if (i != -1) return puntos.Existe(i) ? &puntos[i].Coord : nullptr;
    for (TPuntVol& point : puntos)
        if (point.Coord.Rellenado()) return &point.Coord;
    return nullptr;
}

// The whole track is one leg: point 37 is leg 0, point 37. Whether the point exists isn't tested
// here.
bool TVolGPS::BuscaTramoPunto(int i, int& leg, int& in_leg) const {
    leg = 0, in_leg = i;
    return true;
}

// ---- Names

DString TVolGPS::FileOrName() const { return IsFile() ? nombre.nom_fitx_ext() : NameInGpx(*this, nombre); }

void TVolGPS::Nom__Elemento(DString& text) { text = nombre_corto.strlen() ? nombre_corto : FileOrName(); }

TStringNomFitx TVolGPS::Get_Nom_Guardar_Como() const {
    // A member of a set is known by its title.
    TStringNomFitx name = IsFile() || !nombre_corto.strlen() ? nombre : NameFromFile(nombre_corto);
    if (!IsFile()) AddExtension(name, "GPX");
    // Refers to `name` itself, so each call judges the extension it has at that moment.
    const auto loses = [&] { return LostInTrackFile(*this, name).strlen() > 0; };
    if (HasExtension(name, {"PLT", "CMP"})) name.Cambia_Ext("TRK");
    if (loses()) name.Cambia_Ext("GPX");  // which phones and other programs read, too
    // Asked again for GPX. A name ending in KML whose format would lose something becomes GPX, and
    // TRK if GPX would lose something too; TRK is the last choice and isn't tested.
    if (loses()) name.Cambia_Ext("TRK");
    return name;
}

bool TVolGPS::RequierePreguntarProy(const TStringNomFitx& name) const {
    return HasExtension(name, {"DGN", "DXF", "SHP", "DWG", "CSV"});
}

// Goes by the current file name, although the constructor gives each track its categories. The
// answer can therefore change with the name.
bool TVolGPS::SoportaCategorias() const { return HasExtension(nombre, {"TRK", "BTRK"}); }

TDibIG* TVolGPS::GetIcon(int& index, TStringNomFitx& file) {
    // The icon is given by its index alone, so the file stays empty and the picture null.
    index = IsGrowing(*this) ? kIconLiveTrack : kIconTrack;
    file = "";
    return nullptr;
}

void TVolGPS::SetNewNameEditing() {
    TStringNomFitx pattern = Config->GetDirVuelos();
    // The "%d" is left in the pattern for the automatic number.
    SetNewNameAutoNumeric(pattern << (DString(PtrIdiomaDef->Vuelos[4]) << "%d.trk"));  // "Track"
    bits.nuevo = true;
}

bool TVolGPS::Vuelo_De_Libro() const {
    DString name = nombre;
    name.A_Mayusculas();
    // The separator behind the extension marks an entry inside a logbook: "flights.fbk|12" counts,
    // "flights.fbk" alone doesn't. The test runs on an upper-case copy, so `nombre` keeps its
    // spelling.
    return std::ranges::any_of(std::array{".FBK:", ".FBK|", ".MDB:", ".MDB|"},
                               [&](const char* book) { return name.strstr(book) >= 0; });
}

void TVolGPS::Anula_Nombre_Logbook() {
    if (Vuelo_De_Libro()) Set_Nombre_Nuevo(1, nombre_corto);
}

// ---- What describes it

void TVolGPS::SetValoresDefecto() {
    // Overwrites whatever the fields hold and doesn't mark the track as modified.
    const auto& defaults = Config->_Default;
    despegue = defaults.Defecto_Nombre_Despegue;
    piloto = defaults.Defecto_Nombre_Piloto;
    tipo_ala = defaults.Defecto_Glider_Type;
    id_ala = defaults.Default_glider_id;
    clase_concurso = defaults.Default_competition_class;
    id_concurso = defaults.Default_competition_id;
}

TColorIG TVolGPS::Set_Color_Aleatorio() {
    static std::mutex turn;  // files are read side by side
    std::lock_guard guard(turn);
    // Takes the next preset colour rather than a random one. The sequence is shared by all tracks,
    // which is why the lock is needed.
    return color = TColoresIG::Siguiente_Color_Predeterminado_NoW();
}

TDifTemps TVolGPS::Hora_Local_Vol() const {
    // An offset that was set by hand wins over anything derived from the start.
    if (hora_local_fijada) return hora_local;
    double start = 0;
    if (puntos.Numero()) start = puntos.TimeAt(0);
    // The start from the summary takes precedence over the first point.
    if (salida_resumen.Es_Valido()) start = salida_resumen.Segs1970();
    // Graphs and lists ask for each point.
    thread_local struct { double start = 0, today = 0, offset = 0; } last;
    // The store is shared by the tracks a thread asks about, so the start is part of the key; so
    // is the global offset, whose change must not leave an old result behind. One store per thread
    // needs no lock.
    if (start != last.start || hora_local_global != last.today) {
        const TTempsUTC day{TTemps(std::floor(start))};
        // The offset is that of the flight's own date, so a flight in summer keeps its summer time
        // when it is listed in winter. Without a valid start the global offset serves.
        const double offset = day.Es_Valido() ? day - TTempsLocal(day) : hora_local_global;
        last = {start, hora_local_global, offset};
    }
    return last.offset;
}

void TVolGPS::Set_Hora_Local(const TDifTemps& offset, bool notify) {
    hora_local = offset;
    hora_local_fijada = true;
    // The offset changes no figures, so MarkModified is enough. Without `notify` the track doesn't
    // count as edited.
    if (notify) MarkModified();
}

void TVolGPS::SetPiloto(const char* name) {
    piloto = name;
    MarkModified();
    CancelaFirmaIGC_PropsPiloto();
}

bool TVolGPS::GetPilotName(DString& name) const {
    name = piloto;
    return true;
}

void TVolGPS::Set_Datos_GPS(const char* name, const char* version, const char* serial, const char* pilot,
                            const char* id) {
    id_gps = id;
    modelo_gps = DString(name) << "  " << version;
    serie_gps = serial;
    // A null or empty pilot keeps the name already there. Unlike SetPiloto, this neither marks the
    // track as modified nor cancels a signature.
    if (pilot && *pilot) piloto = pilot;
}

void TVolGPS::Asigna_Despegue_Basedatos() {
    TPuntoCoord start;
    DString site;
    // The site goes into a local first, so a track without a valid point or a known site keeps its
    // take-off name.
    if (Primer_Punto_ValidoXY(start) && BasedatosDespegues.Obten_Despegue(start, site)) despegue = site;
}
