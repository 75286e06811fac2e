// How a mobile records its journey, and saves it bit by bit.
#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/Losses.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "formats/TrackContent.h"
#include "formats/TrackNames.h"
#include "navigation/mobile/MobileParts.h"
#include "tracks/analysis/EnergyPass.h"
#include "tracks/fields/FieldTexts.h"

namespace {

// "Modo_Intervalo_Grabacion"
enum KeepPoints { KEEP_ByTime = 0, KEEP_ByDistance = 1, KEEP_ByCourse = 2, KEEP_None = 3 };

constexpr double kEarly = 0.1;               // some receivers tell 0.99 s and then 1.01 s
constexpr double kSecondsBetweenSaves = 55;  // so that no more than a minute is ever unsaved
constexpr int kContinuity = 120, kIntervalsOfContinuity = 30;
constexpr double kHalfDay = 43200;
// 7.5 degrees, written as a twelfth of a right angle to get the unit of kRightAngle.
constexpr double kTurnWorthKeeping = 7.5 / 90 * kRightAngle;
constexpr double kLongestStep = 10000;
constexpr float kLowestCountedAltitude = -555;
constexpr int kSparePoints = 4;
constexpr int kNamedById = 4;  // "Default_Naming_Track"
constexpr int kWidestLine = 10;
constexpr float kSlowestDrive = 30 / kKmhPerMs, kFastestRun = 20 / kKmhPerMs;

// Seconds without a fix from which a gap is suspected. Recording by time stretches it with the
// interval: 10 s gives 300 s, while 0 and 1 both give 30 s. The other modes have no interval in
// seconds and use 120 s.
int ContinuityWindow() {
    const auto& live = Config->TiempoReal;
    if (live.Modo_Intervalo_Grabacion != KEEP_ByTime) return kContinuity;
    return kIntervalsOfContinuity * std::max<int>(live.Intervalo_Grabacion, 1);
}

TStringNomFitx GetDirMovingMap() {
    const DString chosen = Config->Directorios.Recorded_Tracks4.d_str();
    return chosen.strlen() ? chosen.c_str() : Config->GetDirVuelos();
}

// False with the error left empty means that no log book is set. Otherwise both the book and the
// flight of this id and day have to open.
bool OpenFlightOfFleet(const char* id, const TTempsLocal& day, TVolGPS& track, DString& error) {
    TStringNomFitx file = Config->Logbook.Logbook_Movingmap_Name.d_str();
    if (!file.strlen()) return false;
    file.Anyade_dir_sinotiene(TStringNomFitx::Ret_Path_Exe());
    TLibro_de_Vuelos book;
    return book.Abre_Fitx(file, error) && book.Abre_Vuelo_Flotas(id, day, track, error);
}

// The data of a section hang on its first point, so that point is looked up from the last one. The
// track must have a point.
TDatosTramoTrack& LastSection(TVolGPS& track) {
    return track.puntos[track.Punto_Inicio_Tramo(track.NumeroPuntos() - 1)].CreateSectionData();
}

// Estimated powers follow from his weight and his way of travelling, which he may have changed by now.
void TakeUser(TVolGPS& trail, const TVolGPS& from) {
    trail.categorias = from.categorias;
    trail.peso = from.peso, trail.coef_arrastre = from.coef_arrastre;
    trail.edad = from.edad, trail.sexo = from.sexo, trail.vo2max = from.vo2max;
}

// Each point moves by the same amount, so durations and speeds between them stay as they were. The
// head isn't moved here: it must have been put into the track before.
void MoveTimes(TVolGPS& track, double seconds) {
    const TThreadBlockElem block(track, true, "MMap:FollowClock");
    for (TPuntVol& point : track.puntos) point.Temps = double(point.Temps) + seconds;
    track.TeModifique();
}

// Who travels by car also walks, and only his speed tells it.
bool MayDrive(TVolGPS& track, int activity) {
    return TCategoria::Get_Default_Value(CAMPO_CategoryActivity) == kActivityCar &&
           track.Category(CAMPO_CategoryActivity)->valor == activity;
}

}  // namespace

bool TDatosMovilMovingMap::Gravar_Track_MovingMap() const {
    return Config->TiempoReal.Modo_Intervalo_Grabacion != KEEP_None && IsRecording();
}

// ---- The track

bool TDatosMovilMovingMap::SetNomTrackAPRS(TStringNomFitx& name) {
    // For other mobiles the log book's name goes first, and else one is made of id and date. The
    // own recording gets a new name and, once that is found, new maxima and odometers.
    const TStringNomFitx folder = GetDirMovingMap();
    TFitxUtils::Crea_Carpeta(folder);
    if (!EsPrimario()) {
        if (NameFromLogBook(name)) return true;
        DString file, date;
        if (Config->Tracks.Default_Naming_Track != kNamedById)
            file = Tipo_Movil == MOBILE_Friend ? "TrkAmigo- " : "TrackMovingMap- ";
        TTempsLocal(UtcNow()).A_Str_aaaa_mm_dd(date);
        file << Id_Movil << "-" << date << ".trk";
        // A slash in the id would read as a folder: AB/1 becomes AB_1.
        file.Sustituye('/', '_'), file.Sustituye('\\', '_');
        name.Set_Path_y_Fitx(folder, PlainFileName(file.View()));
        return true;
    }

    const TTempsLocal start = Ultimo_Fix.Hora.Es_Valido() ? Ultimo_Fix.Hora : UtcNow();
    const auto isOpen = [&](const TStringNomFitx& file) { return Datos.Tracks().Pos_Vuelo(file) >= 0; };
    if (!Set_Nuevo_Nombre_Nuevo_IGC_Largo(name, folder, start, isOpen)) return false;
    // Reached only with a name in hand, so a failure leaves the highest values and the odometers
    // of the running recording alone.
    Max_Altura = Max_Velocidad = Max_Potencia = 0;
    Odometros.Guarda();  // the totals go on
    Odometros.Init(false);
    return true;
}

// Having no log book is no error.
bool TDatosMovilMovingMap::NameFromLogBook(TStringNomFitx& name) {
    TVolGPS scratch;
    DString error;
    const TTempsLocal today = UtcNow();
    if (!OpenFlightOfFleet(Id_Movil, today, scratch, error)) return false;
    name = scratch.nombre;
    // This date also turns on the daily change in Verifica_Track_Logbook_Flotas, which does
    // nothing while it is null.
    logBookDate_ = today;
    return true;
}

// A track that the log book has named holds one day.
void TDatosMovilMovingMap::Verifica_Track_Logbook_Flotas(const TTempsLocal& time) {
    // The track is emptied only after a successful save. When that fails the date stays too, so
    // the next position tries again. With no track SaveRecording also says true, so the caller
    // must have checked that there is one.
    if (logBookDate_.Es_NULL() || Mismo_Dia(time, logBookDate_) || !SaveRecording()) return;
    TVolGPS& track = *Track_Grabacion;
    track.Vacia();
    Configura_Vuelo_Moving_Map(&track);
    Max_Velocidad = 0;
    // Set before the book is opened, and after Configura_Vuelo_Moving_Map: a day that isn't in the
    // book is then logged once and not at each position.
    logBookDate_ = time;
    if (DString error; !OpenFlightOfFleet(Id_Movil, time, track, error))
        RegistraComun(DString("Error verificando archivo MDB para Flotas\n") << error);
}

// Ties the mobile to another track, or to none with null, and starts all state of the recording
// afresh. The head is dropped here and not kept, so whoever wants the last position in the old
// track calls SaveRecording before.
void TDatosMovilMovingMap::Configura_Vuelo_Moving_Map(TVolGPS* track) {
    if (Tipo_Movil == MOBILE_Player) return;
    if (Track_Grabacion) {
        // Must come before the change of track, as SetGrowing writes to the one that is still
        // tied.
        SetGrowing(false);
        Track_Grabacion->datos_movil = nullptr;
    }
    Track_Grabacion = track;
    // With the car as default an empty track starts as a walk, and
    // Anyadir_y_Grabar_Track_MovingMap changes that when the speed shows otherwise. A track with
    // points keeps the activity it has.
    if (track && !track->NumeroPuntos() && Tipo_Movil == MOBILE_Receiver && MayDrive(*track, kActivityCar))
        track->Category(CAMPO_CategoryActivity)->valor = kActivityWalking;
    const TVolGPS asHeIsNow;
    TakeUser(Trail, track ? *track : asHeIsNow);
    head_.reset();
    // The next point is then kept whatever the interval says, and isn't joined to the one before.
    interrupted_ = true;
    // Zero means that no fix has been heard for this track, so FollowClock reckons from the times
    // of its points.
    heard_ = 0;
    astray_ = {};
    saveFailed_ = false;
    Hora_Grabado = {};
    armedLaps_.first = -1;
    if (!track) return;
    track->color = uint32_t(int(Config->TiempoReal.ColorInicial__Movingmap));
    if (track->nombre.es_extension("PLT")) track->nombre.Cambia_Ext("TRK");
    track->bits.nuevo = false;
    track->en_vivo = true;
    track->datos_movil = this;
    if (Ruta_Nav && Ruta_Nav->EsTrack())
        track->nombre_corto = static_cast<TVolGPS*>(Ruta_Nav.get())->nombre_corto;
}

void TDatosMovilMovingMap::Activa_Ploteo(TVolGPS* track) {
    // Puts the head into the old track and saves it while it is still tied.
    SaveRecording();
    Configura_Vuelo_Moving_Map(track);
    Config->Estado_Ploteo = RECORDING_On;
}

// Acts on the state as it is now. In either case the last position seen is kept and the next one
// begins a new stretch; the stopwatches stop and the track is closed only if recording is off.
void TDatosMovilMovingMap::Activa_Desactiva_Ploteo() {
    TrackWithHead();
    interrupted_ = true;
    if (IsRecording()) return;
    Odometros.StopCronos();
    RestRecording();
}

// Ends the growth of the track. The order matters: SaveRecording writes changes only while the
// track grows, and the thinned points are taken back only once the file has everything. After a
// failed save it goes on growing, so SaveRecordingWhenDue comes back to it.
void TDatosMovilMovingMap::RestRecording() {
    if (!isGrowing_ || !SaveRecording() || !Track_Grabacion) return;
    TakeBackThinned(*Track_Grabacion);
    SetGrowing(false);
}

// For the own mobile a track must be tied, as its flag is changed along.
void TDatosMovilMovingMap::SetGrowing(bool grows) {
    isGrowing_ = grows;
    if (EsPrimario()) Track_Grabacion->bits.autoguardar = grows;
}

// ---- Points

// The receiver's last word on the time counts for all that it has recorded: at first it may have the
// computer's date, or not count all leap seconds; some tell an old date after a power cut, or change the date
// some seconds beside midnight. So the recording moves along when its clock jumps: back, or ahead by more
// than half a day that hasn't passed. A single such fix may come late, but the third in a row that goes on
// evenly tells it. False: the fix is passed over.
bool TDatosMovilMovingMap::FollowClock(TVolGPS& track, const TPuntVol& fix) {
    constexpr int kProof = 3;
    if (!IsOwnReceiver()) return true;
    const double now = UtcNow().Segs1970();
    if (!track.NumeroPuntos()) return heard_ = now, true;
    const double end = (head_ ? *head_ : track.puntos.Last()).Temps;
    // Of an earlier recording that goes on, only its times tell it: the computer's clock may be wrong.
    const double passed = heard_ > 0 ? now - heard_ : std::max<double>(now, fix.Temps) - end;
    // Taken and cleared at once: a fix that fits in between ends the row, and the count of strays
    // starts anew.
    const Astray former = std::exchange(astray_, {});
    const double step = former.time > 0 ? fix.Temps - former.time : 0;
    // Strays at 100, 101 and 102 s: the first has no step, the second stores a step of 1, and the
    // third finds 1 < 2 * 1 and proves the new clock. A step twice as long as the former or longer
    // doesn't.
    if (step > 0 && step < 2 * former.step) {
        // The head goes into the track here, as its last point, so that it moves along. `end` was
        // read before and is still the time of that point.
        if (SaveRecording()) TakeBackThinned(track);
        if (track.puntos_guardados <= 0)  // else its file has the older ones, and can't be read now
            MoveTimes(track, fix.Temps - end - std::max(passed, kProof * step));
    } else if (fix.Temps <= end || fix.Temps - end - passed > kHalfDay) {
        // A step back counts as 0, so the row starts over from this fix.
        astray_ = {fix.Temps, std::max(step, 0.0)};
        return false;
    }
    heard_ = now;
    return true;
}

// Takes each position: it becomes a kept point or the head, which is the newest position that
// wasn't due and is replaced by the next. A usable one that is neither due nor newer is dropped.
// The day and the save are looked after even when the position isn't usable.
void TDatosMovilMovingMap::Anyadir_y_Grabar_Track_MovingMap(const TPuntVol& point, bool usable) {
    if (!Track_Grabacion) return;
    Verifica_Track_Logbook_Flotas(point.Temps);
    TVolGPS& track = *Track_Grabacion;
    if (usable && !FollowClock(track, point)) return;
    // Between the two he may as well ride a bicycle.
    const int fast = Velocidad > kSlowestDrive ? kActivityCar : kActivityNotSet;
    // A walk at 25 km/h loses its activity, and at 35 km/h becomes a drive. From no activity only
    // a speed above 30 km/h leads on, and nothing here leads back to walking.
    if (usable && Velocidad > kFastestRun &&
        (MayDrive(track, kActivityWalking) || (fast == kActivityCar && MayDrive(track, kActivityNotSet)))) {
        DString error;
        TValCampo activity(fast, "", nullptr);
        track.Modifica_Campo_Global2(CAMPO_CategoryActivity, activity, error);
        TakeUser(Trail, track);
    }
    if (usable && IsDueToBeKept(track, point)) {
        // Before a gap the head is kept too, so that the track ends where he was last seen. Kept
        // at 0 s, seen at 50 s and again at 200 s while recording by distance: 150 s are more than
        // 120, so the point at 50 s stays.
        if (interrupted_ || (head_ && point.Temps - head_->Temps >= ContinuityWindow())) TrackWithHead();
        Keep(track, point);
    } else if (usable && point.Temps > (head_ ? *head_ : track.puntos.Last()).Temps) {
        head_ = point;
    }
    SaveRecordingWhenDue();
}

bool TDatosMovilMovingMap::IsDueToBeKept(const TVolGPS& track, const TPuntVol& point) const {
    // The first point, and the first after an interruption, don't wait for any interval.
    if (!track.NumeroPuntos() || interrupted_) return true;
    const auto& live = Config->TiempoReal;
    const TPuntVol& kept = track.puntos.Last();
    switch (live.Modo_Intervalo_Grabacion) {
        case KEEP_ByTime: {
            const double passed = std::abs(point.Temps - kept.Temps);
            // With an interval of 1 s, 0.95 s are enough. The test for more than 0 matters when
            // the interval is 0, as the limit is then -0.1 and a fix told twice would pass.
            return passed > 0 && passed >= live.Intervalo_Grabacion - kEarly;
        }
        case KEEP_ByDistance:
            return Distancia(kept.Coord, point.Coord) > live.Intervalo_Grabacion_Dist;
        case KEEP_ByCourse:
            // Compares the way from the kept point to the head with the present course. Without a
            // head there is no such way yet, so the position right after a kept one isn't due.
            return head_ &&
                   std::abs(Demora_Coords(kept.Coord, head_->Coord, false) - Rumbo_Real) > kTurnWorthKeeping;
    }
    return false;
}

// A pause, or no fix for long, however far apart the kept points lie.
bool TDatosMovilMovingMap::IsAfterGap(const TPuntVol& point) const {
    const TVolGPS* const track = Track_Grabacion;
    if (!track || !track->NumeroPuntos() || !Gravar_Track_MovingMap()) return false;
    const TPuntVol& lastSeen = head_ ? *head_ : track->puntos.Last();
    // A long silence alone is no gap: if he has moved on in the meantime, by 10 km at most, the
    // points are still joined, as after a tunnel.
    return interrupted_ || (point.Temps - lastSeen.Temps >= ContinuityWindow() &&
                            !(HasMovedOn(lastSeen, point, Config->TiempoReal.MinSpeed_Moving2) &&
                              Distancia(lastSeen.Coord, point.Coord) <= kLongestStep));
}

// Appends a position, or the head itself. The point comes by value because TrackWithHead passes
// the head, which is reset before the point is added.
void TDatosMovilMovingMap::Keep(TVolGPS& track, TPuntVol point) {
    const int before = track.NumeroPuntos();
    const bool isHead = head_ && head_->Temps == point.Temps;
    // Asked before interrupted_ is cleared, as IsAfterGap reads it. The head was seen before the
    // interruption, so it is joined to the track and leaves the flag for the next position.
    const bool broken = !isHead && IsAfterGap(point);
    if (!isHead) interrupted_ = false;
    point.Estado.joined = !before || !broken;
    point.SetDistanceSoFar2(UltimoV().DistAcum2());
    head_.reset();
    SetGrowing(true);
    // Only a point that landed at the end adds to the odometers. One put in between by its time
    // would have them count the last step twice.
    if (track.Anyade_Punto_Temps_cp(point, 0) == before) Calcula_Odometro_Ultimo_Punto();
}

// Gives the track with the newest position as its last point, so that sections, marks and saves
// start from where the mobile is. Null if there is no track or it has no point.
TVolGPS* TDatosMovilMovingMap::TrackWithHead() {
    TVolGPS* const track = Track_Grabacion;
    if (track && head_) Keep(*track, *head_);
    return track && track->NumeroPuntos() ? track : nullptr;
}

// He may have gone on while the receiver was silent, and stand again.
float TDatosMovilMovingMap::SpeedOfWay(const TPuntVol& from, const TPuntVol& to) const {
    constexpr double kSilence = 3;
    const double seconds = to.Temps - from.Temps;
    // After 10 s of silence and 200 m of way it is 20 m/s, even if the receiver now tells 0. Up to
    // 3 s the receiver's own speed is taken.
    if (seconds <= kSilence || !HasMovedOn(from, to, Config->TiempoReal.MinSpeed_Moving2)) return Velocidad;
    return std::max(Velocidad, float(Distancia(from.Coord, to.Coord) / seconds));
}

void TDatosMovilMovingMap::Calcula_Odometro_Ultimo_Punto() {
    const TVolGPS& track = *Track_Grabacion;
    const int last = track.NumeroPuntos() - 1;
    // A step over a gap isn't travelled way, and a first point has no step.
    if (last < 1 || !track.puntos[last].Estado.joined) return;
    const TPuntVol &from = track.puntos[last - 1], &to = track.puntos[last];
    const double distance = Distancia(from.Coord, to.Coord);
    if (distance < 0 || distance > kLongestStep) return;
    // If either altitude is -555 m or lower the climb counts as 0, while distance and time still
    // count.
    const bool withAltitudes = Config->TiempoReal.Modo_Altura_Grabacion != ALTITUDE_Depth &&
                               std::min(from.Altura(), to.Altura()) > kLowestCountedAltitude;
    Odometros.Incre(distance, withAltitudes ? to.Altura() - from.Altura() : 0, to.Temps - from.Temps,
                    SpeedOfWay(from, to), track.Energia_Entre_Puntos(last - 1, last, Calcula_Pendiente()));
}

// ---- Saving

bool TDatosMovilMovingMap::SaveRecording() {
    // True means that nothing is left to write, also for friends, whose tracks aren't saved here,
    // and for no track. Verifica_Track_Logbook_Flotas and RestRecording change the points only
    // after true.
    TVolGPS* const track = TrackWithHead();
    if (!track || Tipo_Movil == MOBILE_Friend || !track->Modificado()) return true;
    return isGrowing_ && Save(*track);
}

// Called at each position. Unlike SaveRecording it leaves the head out of the track, as otherwise
// each save would add a point that the interval doesn't ask for.
void TDatosMovilMovingMap::SaveRecordingWhenDue() {
    TVolGPS* const track = Track_Grabacion;
    if (!track || !isGrowing_ || Tipo_Movil == MOBILE_Friend || !track->NumeroPuntos() ||
        !track->Modificado())
        return;
    // A receiver tells the place before the altitude, and formats such as IGC have no word for an unknown
    // one.
    if (track->NumeroPuntos() == 1 && track->puntos[0].Altura() < kLowestAltitude) return;
    // The absolute value matters if the computer's clock is set back: an hour back gives 3600 s
    // and saves at once, where a negative difference would hold all saves up. Null saves without
    // waiting.
    if (!Hora_Grabado.Es_NULL() && std::abs(UtcNow() - Hora_Grabado) <= kSecondsBetweenSaves) return;
    // When recording has stopped in the meantime, this is where an earlier failed closing is tried
    // again.
    Activo&& IsRecording() ? void(Save(*track)) : RestRecording();
}

bool TDatosMovilMovingMap::Save(TVolGPS& track) {
    const TThreadBlockElem block(track, true, "MMap:Anyade-6 track_recording");
    const int before = track.NumeroPuntos();
    const unsigned start = GetTickCountAdv();
    RegistraComun(DString("Starts recording MovingMap track n=") << before << " " << track.nombre);

    DString error;
    // How many points the appending save is to leave in memory: those that the view asks for and
    // four more.
    const int keep = Config->TiempoReal.ViewTrackRecordingPoints + kSparePoints;
    const bool saved = Registro.EsVarnoGPS_Ulsen() ? track.GravateI(error, nullptr)
                                                   : track.GravateAppendReduciendo(error, keep);
    // What its file has no room for, as the description of a place, is asked about when it is closed.
    if (saved && LostInFile(track, track.nombre).strlen()) track.bits.modificado = true;
    // Set after a failure too, so the next try comes after 55 s and not at the next position.
    Hora_Grabado = UtcNow();
    if (IsOwnReceiver()) fleet.SaveTotals();

    DString line = DString("Ends recording MovingMap track t=")
                   << GetTickCountAdv() - start << "ms,n=" << track.NumeroPuntos();
    RegistraComun(saved ? line : line << " error= " << error);
    // The save may have left fewer points, so the index up to which the track was painted no
    // longer fits.
    if (track.NumeroPuntos() < before) {
        RegistraComun(DString().Dsprintf("**** TRACK REDUCTION **** %d -> %d", before, track.NumeroPuntos()));
        track.indice_pintado = -1;
    }
    // Tells only the first failure of a row: of good, bad, bad, good, bad the second and the last
    // are reported.
    if (!std::exchange(saveFailed_, !saved) && !saved)
        fleet.ReportSaveFailure(error.strlen() ? error : DString(track.nombre));
    return saved;
}

// ---- Sections and marks

TTramoTrack* TDatosMovilMovingMap::Cambia_Ploteo() {
    TVolGPS* const track = TrackWithHead();
    if (!track) return nullptr;
    // The odometers of the section go back to zero together with the new section that starts at
    // the last point.
    for (const ETiposOdometro kind : {ODO_Section, ODO_SectionClimb, ODO_SectionDescent})
        Odometros[kind].Reset();
    return track->Crea_Nuevo_Tramo(track->NumeroPuntos() - 1);
}

void TDatosMovilMovingMap::Eliminando_Tramo(int point) {
    TVolGPS* const track = TrackWithHead();
    if (!track || !track->PuntoExiste(point)) return;
    // If the section is the one being recorded, a new one is begun first, so that the recording
    // has where to go on.
    if (track->Punto_Inicio_Tramo(point) == track->Punto_Inicio_Tramo(track->NumeroPuntos() - 1))
        Cambia_Ploteo();
    track->Elimina_Tramo(point);
}

void TDatosMovilMovingMap::Elimina_Ultimo_Tramo() {
    if (const TVolGPS* track = TrackWithHead()) Eliminando_Tramo(track->NumeroPuntos() - 1);
}

void TDatosMovilMovingMap::Incre_Color_Tramo() {
    TVolGPS* const track = TrackWithHead();
    if (!track) return;
    const TColorIG colour = LastSection(*track).Color = TColoresIG::Siguiente_Color_Predeterminado();
    // The section that starts at point 0 shares its colour with the track as a whole, so both
    // change.
    if (track->Punto_Inicio_Tramo(track->NumeroPuntos() - 1) == 0) track->color = colour;
    track->TeModifique();
}

void TDatosMovilMovingMap::Incre_Grosor_Tramo() {
    TVolGPS* const track = TrackWithHead();
    if (!track) return;
    int16_t& width = LastSection(*track).AnchoPx;
    // Goes round from 1 to 10: 9 gives 10, 10 gives 1, and a negative width, which isn't set yet,
    // gives 1.
    width = int16_t(width < 0 || width >= kWidestLine ? 1 : width + 1);
    if (track->Punto_Inicio_Tramo(track->NumeroPuntos() - 1) == 0) track->ancho = width;
    track->TeModifique();
}

void TDatosMovilMovingMap::Init_Gravar_Video(const TStringNomFitx& video) {
    TVolGPS* const track = TrackWithHead();
    // The film hangs on a section of its own, which begins here and ends when Fin_Gravar_Video
    // begins the next.
    if (TTramoTrack* section = track ? track->Crea_Nuevo_Tramo(track->NumeroPuntos() - 1) : nullptr)
        section->CreateContenedor()->Anyade_Archivo(video, "", TipoCont_Video);
}

void TDatosMovilMovingMap::Fin_Gravar_Video() {
    if (TVolGPS* track = TrackWithHead()) track->Crea_Nuevo_Tramo(track->NumeroPuntos() - 1);
}

TBaliza* TDatosMovilMovingMap::Crea_PtuRoadbook_Fin() {
    TVolGPS* const track = TrackWithHead();
    return track ? track->Crea_PuntoRoadbook(track->NumeroPuntos() - 1) : nullptr;
}

// Works as a switch. The first call begins the extra track and returns null; the second hands it
// over to the caller, and the move leaves Track_Extra empty for the next time.
std::unique_ptr<TVolGPS> TDatosMovilMovingMap::Click_Command_MovingMap_Grabar_Tramo_Extra() {
    constexpr int kWider = 2;
    if (Track_Extra) return std::move(Track_Extra);
    Track_Extra = std::make_unique<TVolGPS>();
    Track_Extra->en_vivo = true;
    Track_Extra->ancho = kWider;
    if (const TVolGPS* track = Track_Grabacion) {
        // A track 3 wide gets an extra one 5 wide, which shows on both sides of it.
        Track_Extra->ancho += track->ancho;
        if (track->ancho_metros > 0) Track_Extra->ancho_metros = 2 * track->ancho_metros;
        Track_Extra->color = track->color;
    }
    if (Tiene_Posicion) Track_Extra->Anyade_Punto_cp(UltimoV());
    return nullptr;
}
