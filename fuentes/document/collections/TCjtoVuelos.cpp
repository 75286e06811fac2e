/*
 * Takes tracks fresh from a device into the collection. Each one is first saved as an IGC copy in
 * the backup folder, then they are cut into flights, named, trimmed, signed, recalculated and
 * listed. The copies come first because the later steps change the points, and trimming is done
 * only if all copies succeeded. Ownership moves from the download list to unique_ptrs and at last
 * to the collection. The same backup folder also tells, by its files' times, when tracks were
 * received.
 */
#include "document/collections/TCjtoVuelos.h"

#include <chrono>
#include <filesystem>
#include <fstream>

#include "base/TMonitorProc.h"
#include "elements/fields/Fields.h"
#include "files/folders/FreeNames.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/SportNames.h"
#include "formats/TrackNames.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"

namespace {

using Tracks = std::vector<std::unique_ptr<TVolGPS>>;

void AddLine(DString& message, const char* line) {
    message.AddCommaSical("\r\n");
    message << line;
}

// In IGC the lines that begin with B are the fixes. Headers and signature are left out, so two
// copies that differ only there compare equal.
std::string FixesIn(const std::filesystem::path& file) {
    std::string fixes;
    std::ifstream in(file);
    for (std::string line; std::getline(in, line);)
        if (line.starts_with('B')) fixes += line;
    return fixes;
}

// The same track comes again each time that its unit's folder is opened, perhaps in another colour.
bool IsKeptAlready(const std::filesystem::path& copy) {
    constexpr int kColourAndSignature = 100;  // bytes by which they may differ
    std::error_code failure;
    const auto size = std::filesystem::file_size(copy, failure);
    const std::string fixes = FixesIn(copy);
    // The sizes are compared first to avoid reading each file: against a copy of 50,000 bytes one
    // of 50,099 is read, one of 50,100 isn't. Taking the smaller from the larger keeps the
    // unsigned difference from wrapping round. If the folder can't be opened, the answer is false
    // and the copy stays.
    for (const auto& other : std::filesystem::directory_iterator(copy.parent_path(), failure))
        if (other.path() != copy && other.is_regular_file(failure) &&
            std::max(other.file_size(failure), size) - std::min(other.file_size(failure), size) <
                kColourAndSignature &&
            FixesIn(other.path()) == fixes)
            return true;
    return false;
}

// Lends the track a backup name and a signature while it is written, then puts its own back. True
// means that a copy exists, be it this one or an earlier equal one.
bool BackUp(TVolGPS& track, const DString& folder, DString& error) {
    if (!folder.strlen()) return false;
    TTempsLocal now;
    now.Set_Ahora();
    const TStringNomFitx ownName = track.nombre;
    // Switched off just while the name is made, then restored.
    const bool recordingMayGoOn = Config->MayContinueTrack.exchange(false);  // a copy continues no file
    Set_Nuevo_Nombre_Nuevo_IGC_Largo(track.nombre, folder, now);
    Config->MayContinueTrack = recordingMayGoOn;
    track.nombre.Cambia_Ext("IGC");
    if (TFitxUtils::Verifica_Existencia_Archivo(track.nombre))
        track.nombre = FreeNameBeside(track.nombre, PtrIdiomaDef->DudazUZI[20232]);  // "copy"
    const TrackHeader asDownloaded = track;  // only the copy is signed as yet
    if (!track.texto_firmado.strlen()) track.Firma_Vuelo_VarnoGPS();
    const bool written = track.GravateI(error, nullptr);
    // The new copy is the one removed, so the earlier one keeps its time, which TimesOfReceptions
    // reads.
    if (std::error_code failure; written && IsKeptAlready(track.nombre.c_str()))
        std::filesystem::remove(track.nombre.c_str(), failure);
    static_cast<TrackHeader&>(track) = asDownloaded;
    // Restored separately, since the header was saved after the renaming.
    track.nombre = ownName;
    return written;
}

DString BackupFolder() {
    constexpr int kInDocuments = 2;
    Config->Crea_Carpeta_si_Punto(Config->Directorios.Backup_Tracks, "backuptracks", kInDocuments);
    return Config->Directorios.Backup_Tracks.d_str();
}

bool BackUpAll(const Tracks& tracks, DString& message) {
    const DString folder = BackupFolder();
    DString error;
    bool all = true;
    // &= doesn't stop at a failure, so the remaining tracks still get their copies.
    for (const auto& track : tracks) all &= BackUp(*track, folder, error);
    if (all) return true;
    AddLine(message, PtrIdiomaDef->Vuelos[20200]);  // "No backup copy of the downloaded tracks..."
    if (error.strlen()) AddLine(message, error);
    return false;
}

// The last one downloaded comes first.
Tracks CutIntoFlights(Tracks tracks) {
    std::ranges::reverse(tracks);
    // One interrupted track is enough to send them all through the splitting.
    const bool cut =
        Config->Com.Separate_Downloaded_Tracks &&
        std::ranges::any_of(tracks, [](const auto& track) { return track->Hay_Interrupciones(); });
    if (!cut) return tracks;
    Tracks flights;
    for (auto& track : tracks) {
        VectorP<TVolGPS> pieces(10, 10, false);
        track->Parte_en_Vuelos(TVolGPS::kSplitIntoFlights, pieces, 0);
        // The unique_ptrs in flights take over the pieces, so the vector must not delete them.
        for (TVolGPS& piece : pieces) flights.emplace_back(&piece)->bits.nuevo = true;
        // A track that yields no pieces goes on whole; the others are freed with the old list once
        // their pieces exist.
        if (!pieces.Numero()) flights.push_back(std::move(track));
    }
    return flights;
}

// The flights of one day are numbered on.
void NameFlights(const Tracks& flights, const TCjtoVuelos& set) {
    // Names given in this run. These flights are neither on the disk nor in the set yet, so only
    // this keeps two of them from getting the same name.
    std::set<std::string> given;
    const auto isFree = [&](TStringNomFitx& name) {
        // Looked up both bare and with the folder, as the set may list either form. The insertion
        // comes last, so that only a name which passed the other tests is taken.
        if (set.Pos_Vuelo(name) >= 0) return false;
        name.Anyade_dir_sinotiene(Config->GetDirVuelos());
        return set.Pos_Vuelo(name) < 0 && !TFitxUtils::Verifica_Existencia_Archivo(name) &&
               given.insert(name.c_str()).second;
    };
    int number = 1;
    TTempsLocal previous;
    for (const auto& flight : flights) {
        if (flight->nombre.strlen() && TFitxUtils::Verifica_Existencia_Archivo(flight->nombre)) continue;
        const TTempsLocal departure = flight->Hora__Salida_Local();
        // Compares neighbours only, so the count starts anew whenever the day changes from one
        // flight to the next.
        if (!Mismo_Dia(departure, previous)) number = 1;
        previous = departure;
        const TStringNomFitx deviceName = flight->nombre;
        DString tried;
        // Each try starts from the device's name. If the form holds no number, a flight "x" that
        // is taken at 1 comes out as "x" again at 2 and becomes "x-2", then "x-3". From 99 on the
        // form is given 98 and the real number follows as "-99".
        do {
            constexpr int kLastOwnNumber = 98;
            flight->nombre = deviceName;
            flight->Set_Nombre_Nuevo(std::min(number, kLastOwnNumber), nullptr);
            // Some forms of names hold no number, others none so large.
            if (std::exchange(tried, flight->nombre) == flight->nombre.c_str() || number > kLastOwnNumber)
                flight->nombre.StrcatNom(DString("-") << number);
            number++;
        } while (!isFree(flight->nombre));
    }
}

}  // namespace

std::set<double> TimesOfReceptions() {
    using Seconds = std::chrono::duration<double>;
    std::set<double> times;
    std::error_code failure;
    for (const auto& copy : std::filesystem::directory_iterator(BackupFolder().c_str(), failure)) {
        // The file clock's epoch depends on the platform, so the time is converted to the system
        // clock before its seconds are counted.
        const auto received = std::chrono::file_clock::to_sys(copy.last_write_time(failure));
        times.insert(Seconds(received.time_since_epoch()).count());
    }
    return times;
}

// No device tells what was done.
static void SetActivityOfReceived(TVolGPS& track) {
    GuessActivity(track, track.nombre);
    if (track.sin_fecha)
        track.Category(CAMPO_CategoryActivity)->valor = kActivityNotSet;  // no speed tells, either
}

void TCjtoVuelos::Anyade_Trk(TVolGPS& track, int position, bool own) {
    // A track that is only shown keeps the set as its parent, and IsMemberOfSet relies on that.
    if (own) track.SetPadre(this);
    list.Anyade(track, position, own);
}

// If ok is false nothing is taken, but the download list is emptied all the same.
void TCjtoVuelos::Integra_Tracks_Descargados(bool ok, VectorP<TVolGPS>& downloaded, DString& message,
                                             TMonitorProc* monitor) {
    if (monitor) monitor->Process = "...";
    message = "";
    Tracks tracks;
    for (int i = 0; ok && i < downloaded.Numero(); i++) {
        if (!downloaded.Existe(i) || !downloaded[i].NumeroPuntos()) continue;
        tracks.emplace_back(&downloaded[i]);
        // The position is cleared without closing the gap, so the index stays right; tracks
        // without points remain for Vacia.
        downloaded.Elimina_sinDesp_sinDelete(i);
    }
    downloaded.Vacia();
    if (tracks.empty()) return;

    const bool backedUp = BackUpAll(tracks, message);
    for (const auto& track : tracks) {
        track->descargando = false;
        // Must precede NameFlights, which numbers by the local day of departure.
        if (!track->hora_local_fijada) track->Set_Hora_Local(track->Hora_Local_Vol(), false);
        track->bits.nuevo = true;
    }
    Tracks flights = CutIntoFlights(std::move(tracks));
    NameFlights(flights, *this);
    for (auto& flight : flights) {
        // Trimming loses points for good, so it needs the backup, and a signed flight is left as
        // it is because its signature covers them.
        if (backedUp && Config->Com.Trim_Downloaded_Tracks && !flight->Vuelo_Firmado())
            flight->Elimina_Parado_Despegue_Aterrizaje(false);
        // Such a flight isn't listed; its unique_ptr deletes it.
        if (flight->NumeroPuntos() <= 1) continue;
        flight->Asigna_Despegue_Basedatos();
        // After the trimming, so that the signature fits the points that remain.
        if (!flight->texto_firmado.strlen()) flight->Firma_Vuelo_VarnoGPS();
        flight->recalcular = true;
        flight->Recalculate(false, false, true);
        SetActivityOfReceived(*flight);
        flight->MarkModified();  // only its backup is on the disk
        Anyade_Trk(*flight.release());
    }
}
