// Publishing a track: a report with its file, its graph and a small copy goes to a sharing service, whose
// page then asks the user the rest.
#include <set>

#include "base/threads/TProcesosLentos.h"
#include "files/codecs/MD5.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TInternetZKV.h"
#include "settings/HostSettings.h"
#include "settings/MachineId.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TReductorPuntosTrack.h"
#include "view/Messages.h"
#include "view/commands/CommandRow.h"
#include "view/commands/FileCommands.h"
#include "view/export/ViewImages.h"

namespace {

constexpr int kPointsOnMap = 500, kGraphWidth = 600, kGraphHeight = 300;

// A file that goes with this object.
struct TemporaryFile {
    explicit TemporaryFile(const char* extension) : name(GestorArchivosTemporales.Nuevo(extension)) {}
    explicit TemporaryFile(const TStringNomFitx& wanted) : name(GestorArchivosTemporales.Nuevo(wanted)) {}
    // Two objects with the same name would both end the file, so there are no copies.
    TemporaryFile(const TemporaryFile&) = delete;
    ~TemporaryFile() { GestorArchivosTemporales.Fin(name); }
    const TStringNomFitx name;
};

// All that the upload needs, and the reply to it, in one object: the slow process hands its
// function a single pointer.
struct TDatosUploadGPX {
    DString url, fields;
    TStringNomFitx file;
    DString fileField;
    DString reply;
};

// The work of the slow process. On failure a translated sentence goes in front of the detail, with
// a line break only if there is a detail.
bool func_enviar_trackserver(void* upload, DString& error, TMonitorProc* monitor) {
    TDatosUploadGPX& data = *static_cast<TDatosUploadGPX*>(upload);
    if (TInternetZKV().Sube_Fichero_HTTP(data.url, data.file, data.fields, data.fileField, data.reply, error,
                                         monitor))
        return true;
    // "Error uploading the file."
    error = DString(PtrIdiomaDef->DudazUZI[24264]) << (error.strlen() ? "\n" : "") << error;
    return false;
}

// The outermost file of a wanted format that the track lies in, or null.
TElementoGPS* FileToSend(TVolGPS& track, const std::set<std::string>& formats) {
    TElementoGPS* found = nullptr;
    // Goes on after a match, so the last hit on the way up wins. A track in a gpx file inside a
    // zip gives the gpx when "gpx" and "trk" are wanted, since the zip doesn't match.
    for (TElementoGPS* e = &track; e; e = e->padre) {
        DString extension = e->nombre.extension();
        extension.A_Minusculas();
        if (e->IsFile() && formats.contains(extension.c_str())) found = e;
    }
    return found;
}

// The user's track stays as it is.
bool SaveReduced(const TVolGPS& track, const TStringNomFitx& file, DString& error) {
    TVolGPS copy;
    copy.Asigna_Vuelo(track);
    // The line works on the copy, so reducing it thins out the copy's points, and that is what is
    // saved.
    TVolPolilinea line(copy);
    TReductorPuntosTrack(line).Reduce(kPointsOnMap);
    return copy.GravateComo(file, error);
}

// Joins the time in seconds and the MD5 of the machine's id, so that two computers that publish in
// the same second get different names. The 16 bytes become 32 hexadecimal digits, as in
// "track1700000000", the digits and ".json".
TStringNomFitx ReportName() {
    DString machine;
    char digest[17];
    Obten_ID_Maquina(machine);
    MD5_String(machine.c_str(), machine.strlen(), digest);
    TTempsUTC now;
    now.Set_Ahora();
    return DString("track") << (long long)(now.Segs1970()) << DString::Hexadecimal(digest, 16) << ".json";
}

bool Publish(CommandCall& call, TVolGPS& track, TElementoGPS& file, const DString& provider, DString& error) {
    // The three files last until this function returns, so they are still there while the report
    // is uploaded.
    const TemporaryFile graph("png"), small("gpx"), report(ReportName());
    // The order matters: the report is given the names of the graph and the small track, so both
    // must have been written. The first step that fails ends the chain and leaves its error.
    if (!CreateGraph(call.view, track, graph.name, kGraphWidth, kGraphHeight, error) ||
        !SaveReduced(track, small.name, error) ||
        !track.Guarda_JSON_REPORT(report.name, file.nombre, provider, graph.name, small.name, error))
        return false;

    const DString host = HostAddress(HOST_Web);
    TDatosUploadGPX upload{
        DString(host) << "/sharetrack/track_uploader.php", call.param, report.name, "nom_fitxer", {}};
    DString doing;
    // "Sending the %s file to %s..."
    doing.Dsprintf(PtrIdiomaDef->Menu[960], file.nombre.extension().c_str(), provider.c_str());
    // The page is opened only after the upload has succeeded, as it is told which report to show.
    if (!Ejecuta_Proceso_Lento(func_enviar_trackserver, &upload, error, doing, PtrIdiomaDef->ProgramName()))
        return false;

    // The page gets the name without its folder, encoded because it becomes part of an address.
    DString name = report.name.nom_fitx_ext();
    name.Codifica_String_url();
    call.view.Start_Web_Navigator(DString(host) << "/sharetrack/publishtrack.php?jname=" << name);
    return true;
}

// Checks all that could stop the upload before any file is made: the host, a file of an accepted
// format, its saving and its presence on disk.
void Click_Command_Popup_Vuelos_Enviar_Trackserver_Provider(CommandCall& call) {
    auto* const track = dynamic_cast<TVolGPS*>(call.element);
    DString error;
    if (!track) return;
    if (IsMissing(HOST_Web, &error)) return call.view.ShowError(error);

    const DString param = call.param;
    // The row of the command can name the service and its formats in the parameter; either falls
    // back to a default when it is absent.
    DString formats = param.GetParam("/formats=", " "), provider = param.GetParam("/provider=", " ");
    if (!formats.strlen()) formats = "gpx|trk";
    if (!provider.strlen()) provider = "diz-idar";
    std::set<std::string> accepted;
    DString shown;
    const TPalabrasStr words(formats, "|");
    for (int i = 0; i < words.Numero; i++) {
        DString format = words[i];
        // In lower case, because FileToSend compares lower-case extensions. "GPX|trk" gives the
        // set gpx and trk, and "gpx, trk" for the error text.
        format.A_Minusculas();
        accepted.insert(format.c_str());
        shown.AddCommaSical(", ");
        shown << format;
    }

    TElementoGPS* const file = FileToSend(*track, accepted);
    if (!file) {
        // "%s takes no tracks from this file. It accepts: %s"
        error.Dsprintf(PtrIdiomaDef->Menu[426], provider.c_str(), shown.c_str());
        return call.view.ShowError(error);
    }
    // The report refers to the file by its name, so changes in memory must be on disk first. If
    // saving is declined or fails, nothing is sent.
    if (!EnsureObjSaved(call.view, *file)) return;
    if (!TFitxUtils::Verifica_Existencia_Archivo(file->nombre))
        return call.view.ShowError(
            WithName(PtrIdiomaDef->DudazUZI[50], file->nombre));  // "File not found: %s"
    if (!Publish(call, *track, *file, provider, error)) call.view.ShowError(error);
}

}  // namespace

CommandRows TrackSharingCommands() {
    return {{CMD_ShareTrack, TABLE_Element, Click_Command_Popup_Vuelos_Enviar_Trackserver_Provider,
             OnKind(OBJ_Track)}};
}
