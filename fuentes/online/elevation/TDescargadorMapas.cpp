/*
 * Fetches elevation files from web servers, unpacks them into the maps folder and lets the user
 * keep them elsewhere. The SRTM classes derive a tile's name and folder from the middle of `area`;
 * the DTED class orders an extract, follows the server's pages until it is ready and loads the
 * file linked there. Both ways leave the unpacked file's path in `result`, which AskWhereToKeep
 * moves or converts, so that call needs a successful Descarga before it. `monitor` carries the
 * progress text and the user's stop.
 */
#include "online/elevation/TDescargadorMapas.h"

#include "base/CarefulQuestion.h"
#include "base/ErrorTexts.h"
#include "base/threads/TProcesosLentos.h"
#include "commands/Commands.h"
#include "dem3d/grid/Tdem.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/archives/Zip.h"
#include "files/folders/FetchedFiles.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "net/http/HttpTransfer.h"
#include "settings/TConfig.h"

namespace {

DString CommandName(int command) {
    DString name;
    NomComanda(command, name);
    name.Sustituye("...", "");
    return name;
}

// What stands between `open` and `close`, the first time from `text`'s start on; `text` goes on behind it.
DString TakeBetween(std::string_view& text, std::string_view open, char close) {
    // From "a(12)b" with "(" and ')' it takes "12" and leaves "b". If either mark is missing,
    // `text` becomes empty, so later calls on it find nothing either.
    const size_t start = text.find(open);
    const size_t end = start == text.npos ? start : text.find(close, start + open.size());
    if (end == text.npos) return text = {}, DString();
    const DString found(text.data() + start + open.size(), int(end - start - open.size()));
    text.remove_prefix(end + 1);
    return found;
}

// A file that can't be read stays as it is.
void Elimina_Agujeros_HGT(const TStringNomFitx& file) {
    Tdem grid;
    DString ignored;
    // The file is written only after both reading and filling have succeeded. Errors go no
    // further: a tile counts as fetched even when its holes remain.
    if (grid.LeeEx(file, ignored, nullptr, false, "/nofilter") &&
        grid.Elimina_Agujeros_de_3DR(nullptr, Tdem::kLowestHeight, ignored, nullptr))
        grid.Grava_DEM(ignored, nullptr);
}

}  // namespace

bool TDescargadorMapas::FetchText(const DString& address, DString& text, DString& error) {
    TMonitorProcHijo part(&monitor, 0);
    return client_.DescargaHTTP_ZKV_Str(address, text, error, &part);
}

bool TDescargadorMapas::FetchIndex(const DString& request, VectorS<DString>& lines, DString& error) {
    DString reply, reason;
    if (!FetchText(HostAddress(HOST_Web) << "/" << request, reply, reason)) {
        // "The download has failed"
        if (reason.strlen()) error = DString(PtrIdiomaDef->Mapas[35]) << " (" << reason << ")";
        return false;
    }
    // Callers pick lines by their index, so they have to check first how many there are.
    reply.Separa_En_Palabras("\r\n", lines);
    return true;
}

TStringNomFitx TDescargadorMapas::InMapsFolder(const DString& name) {
    TStringNomFitx path = Config->GetDirMapas();
    TFitxUtils::Crea_Carpeta(path);
    // The name may come from a server's page (Descarga_NIMA), hence the pass through PlainFileName
    // before it joins the path.
    return path << PlainFileName(name.View());
}

void TDescargadorMapas::MoveResultTo(const TStringNomFitx& chosen) {
    const TRelojTierra busy;
    // Moving a file onto itself must end here, or the delete below would take the only copy. After
    // a failed copy `result` still names the original.
    if (chosen == result || !TFitxUtils::Copy_File(result, chosen)) return;
    TFitxUtils::Delete_File(result);
    result = chosen;
}

// ---- SRTM

TDescargador_Dem_HGT100::TDescargador_Dem_HGT100()
    : TDescargador_Dem_HGT({kZonesSrtm3, HOST_TilesSRTM3, "dir_hgt100.dat", CMD_DownloadElevations100M}) {}

TDescargador_Dem_HGT30::TDescargador_Dem_HGT30()
    : TDescargador_Dem_HGT({kZonesSrtm1, HOST_TilesSRTM1, "dir_hgt30.dat", CMD_DownloadElevations30M}) {}

DString TDescargador_Dem_HGT::Titulo() const { return CommandName(collection_.command); }

DString TDescargador_Dem_HGT::TextoInicial() const {
    // "Downloads the elevations of the square of..."
    return DString("The Shuttle Radar Topography Mission (SRTM)\r\n") << PtrIdiomaDef->Mapas[130];
}

DString TDescargador_Dem_HGT::GetURLs() const {
    DString source = HostAddress(HOST_SourceSRTM);
    return source.strlen() ? source << "/srtm/version2_1/" : HostAddress(collection_.store);
}

const TZonaHGT* TDescargador_Dem_HGT::Busca_Zona_Rect(const TRectCoord& wanted) const {
    double west, south, east, north;
    wanted.Exporta_LatLon84(west, south, east, north);
    // The middle of the area decides, as in Tile(), so that folder and tile name belong together.
    // Longitudes 9.5 to 11.5 and latitudes 45 to 47 give 10.5 and 46, which lies in "Eurasia" of
    // kZonesSrtm3. An unfilled area has no zone.
    return wanted.filled ? ZoneAt(collection_.zones, (west + east) / 2, (south + north) / 2) : nullptr;
}

DString TDescargador_Dem_HGT::TileName(double longitude, double latitude) {
    // A tile is named after its south-west corner. int() cuts towards zero, so negative degrees
    // need one more taken off: latitude 46.3 gives N46, longitude -5.4 gives -5 - 1 = -6 and W006,
    // together "N46W006.hgt.zip".
    const auto edge = [](double degrees) { return std::abs(int(degrees) - (degrees < 0)); };
    return DString().Dsprintf("%c%02d%c%03d.hgt.zip", latitude < 0 ? 'S' : 'N', edge(latitude),
                              longitude < 0 ? 'W' : 'E', edge(longitude));
}

bool TDescargador_Dem_HGT::FindStore(DString& store, DString& error) {
    store = HostAddress(collection_.store);
    // An address in the settings saves the request. Otherwise the index must have exactly two
    // lines, "VOID" and the store's address; other text in the first line is shown as the error.
    if (store.strlen()) return true;
    VectorS<DString> lines;
    if (!FetchIndex(DString(collection_.indexFile) << "?", lines, error)) return false;
    if (lines.Numero() != 2) return Fail(error, "Error downloadingmaps 55");
    if (lines[0] != "VOID") return Fail(error, lines[0]);
    store = HostAddress(lines[1]);
    return true;
}

DString TDescargador_Dem_HGT::Tile() const {
    double west, south, east, north;
    area.Exporta_LatLon84(west, south, east, north);
    return TileName((west + east) / 2, (south + north) / 2);
}

// It can't lie beside his, as its name tells its place.
bool TDescargador_Dem_HGT::MayBegin() const {
    TStringNomFitx tile = InMapsFolder(Tile());
    tile.Elimina_Ultima_Extension();
    // Only a tile that is there and no longer as DesenzipaF noted it leads to the question.
    if (!TFitxUtils::Verifica_Existencia_Archivo(tile) || FetchedFiles().IsUntouched(tile)) return true;
    DString question;
    question.Dsprintf(PtrIdiomaDef->DudazUZI[14], tile.c_str());  // "%s exists already. Replace it?"
    return ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_CarefulQuestion) == ANSWER_Yes;
}

bool TDescargador_Dem_HGT::Descarga(DString& error) {
    const TZonaHGT* zone = Busca_Zona_Rect(area);
    if (!zone) return Fail(error, PtrIdiomaDef->Mapas[21953]);  // "The server has no heights of this place."
    monitor.Process = PtrIdiomaDef->Mapas[36];                  // "Connecting to the server..."
    DString address;
    if (!FindStore(address, error)) return false;

    // The transfer writes to a ".tmp" file, which gets the archive's name only after unpacking. A
    // broken download thus leaves an earlier archive alone.
    const TStringNomFitx zip = InMapsFolder(Tile()), fetched = DString(zip) << ".tmp";
    monitor.Process = "";
    address << "/" << zone->name << "/" << Tile();
    if (!client_.DescargaHTTP_ZKV_File(address, fetched, error, &monitor)) return false;
    monitor.Process = PtrIdiomaDef->DudazUZI[286];  // "Unpacking"
    // Must be set before DesenzipaF, which takes from it both the entry to look for and the place
    // to unpack to.
    result = zip;
    result.Elimina_Ultima_Extension();
    if (DesenzipaF(fetched, error)) return TFitxUtils::Move_File(fetched, zip);
    TFitxUtils::Delete_File(fetched);
    return false;
}

bool TDescargador_Dem_HGT::DesenzipaF(const TStringNomFitx& zip, DString& error) {
    // "The download is damaged. Nothing has been changed."
    if (!TFitxUtils::Verifica_Existencia_Archivo(zip)) return Fail(error, PtrIdiomaDef->DudazUZI[292]);
    TStringNomFitx entry = result.nom_fitx_ext();
    // "The download is damaged. Nothing has been changed."
    if (!Desenzipa(zip, entry, result, true)) return Fail(error, PtrIdiomaDef->DudazUZI[292]);
    // Filling changes the file, so it comes before Note: MayBegin later asks that list whether the
    // tile is untouched.
    Elimina_Agujeros_HGT(result);
    FetchedFiles list;
    list.Note(result);
    list.Save();
    return true;
}

// The name says where the tile lies.
void TDescargador_Dem_HGT::AskWhereToKeep() {
    // Each round starts from `result` again, so a rejected name isn't offered twice. Folder and
    // extension may differ, the base name may not; cancelling leaves the tile in the maps folder.
    for (TStringNomFitx chosen = result;
         // "Save the download as"
         Get_Nombre_Archivo(TA_Descarga, chosen, GNA_Destino, PtrIdiomaDef->Mapas[33]); chosen = result) {
        if (chosen.nom_fitx_sinext() == result.nom_fitx_sinext()) return MoveResultTo(chosen);
        // "Keep the name: it tells where the elevations lie."
        ElemsIO.MessageBoxIO(PtrIdiomaDef->Menu[5701], PtrIdiomaDef->ProgramName(), MB_Ok);
    }
}

// ---- DTED

DString TDescargador_Dem_Nima::Titulo() const { return CommandName(CMD_DownloadMap); }
// "Downloads the elevations of the visible..."
DString TDescargador_Dem_Nima::TextoInicial() const { return PtrIdiomaDef->Mapas[68]; }

bool TDescargador_Dem_Nima::Obten_URL_Server(DString& service, DString& message, DString& error) {
    enum { kService = 1, kStatus, kMessage };
    constexpr int kOutOfOrder = 1;
    VectorS<DString> lines;
    if (!FetchIndex("dem_nima.dat?&DTED", lines, error)) return false;
    // "The server's reply can't be understood."
    if (!lines.Existe(kService)) return Fail(error, PtrIdiomaDef->DudazUZI[21001]);
    service = HostAddress(lines[kService]);
    if (lines.Existe(kMessage)) message = lines[kMessage];
    // Only status 1 refuses, with the message as the error; a missing status counts as in order.
    // Otherwise Descarga keeps the message for a later failure.
    return !lines.Existe(kStatus) || lines[kStatus].atoi() != kOutOfOrder || Fail(error, message);
}

DString TDescargador_Dem_Nima::Order() const {
    constexpr double kMargin = 0.5;  // degrees
    double west, south, east, north;
    area.Exporta_LatLon84(west, south, east, north);
    // West and south go down to whole degrees after the margin, east and north just get the
    // margin. Longitudes 10.2 to 10.8 become 9 to 11.3, and the centre sent is that of the widened
    // area, 10.15.
    west = std::floor(west - kMargin), south = std::floor(south - kMargin);
    east += kMargin, north += kMargin;
    // The text is a format, so "%%2F" arrives as "%2F". The values must keep the order of the
    // fields: centre latitude and longitude, top, left, right, bottom.
    return DString().Dsprintf(
        "/muse-cgi-bin/rast_imp2.cgi?inputpath=%%2Fexport%%2Fftp%%2Fpub%%2Fpioneer%%2Fdted&product=DTED"
        "&data_level=D0&relfile_output=y&centerlat=%lf&centerlon=%lf"
        "&compress_type=4&from_rast_roam=yes&enhntype=1&rpfscale=10M&pngclass=+&pngrelease=+"
        "&outtype=19&nullvalue=-32767&outputfile=aaaaaaaa&oldzoom=1&zoom=1&oldisize=301&imagex=301&imagey=301"
        "&top1=%lf&left1=%lf&right1=%lf&bottom1=%lf&Import=Area+Download",
        (south + north) / 2, (west + east) / 2, north, west, east, south);
}

// Each page names the next one; `page` ends as the last, from its good news on.
bool TDescargador_Dem_Nima::WaitUntilReady(const DString& service, DString& page, DString& error) {
    constexpr char kReady[] = "Your file is now ready for download";
    constexpr int kPauseMs = 1000;
    // Ends with a ready page, a failed fetch or the user's stop; a first page that is ready
    // already costs no pause.
    for (int round = 1; page.strstr(kReady) < 0; round++) {
        std::string_view rest = page.View();
        DString next = TakeBetween(rest, "url=", '"'), reason;
        // A page may name the next one relative to the server, which is then put in front.
        if (!IsWebAddress(next.View())) next.Inserta(service, 0);
        if (!monitor.Sleep(kPauseMs))
            return Fail(error, PtrIdiomaDef->DudazUZI[81]);           // "Cancelled by the user"
        monitor.Process = DString(PtrIdiomaDef->Mapas[37]) << round;  // "Waiting for the server... "
        // "The server has stopped answering"
        if (!FetchText(next, page, reason))
            return Fail(error, DString(PtrIdiomaDef->Mapas[34]) << " (" << reason << ")");
    }
    // Cuts off what precedes the good news, so that the caller's search for "href" can't stop at
    // an earlier link.
    page = page.SubString(page.strstr(kReady));
    return true;
}

bool TDescargador_Dem_Nima::Descarga_NIMA(const DString& service, TStringNomFitx& zip, DString& error) {
    constexpr char kTooLarge[] = "Import Exceeded Output File Limit";
    constexpr double kMegabyte = 1e6, kLargestSize = 1e12;
    // Counted before the order goes out, so failed downloads count too.
    Config->Mapa.Num_Map_Download = Config->Mapa.Num_Map_Download + 1;
    DString page;
    if (!FetchText(DString(service) << Order(), page, error)) return false;
    // The refusal arrives as an ordinary page, so it has to be caught before WaitUntilReady looks
    // there for a next one.
    if (page.strstr(kTooLarge) >= 0) return Fail(error, kTooLarge);
    if (!WaitUntilReady(service, page, error)) return false;

    std::string_view rest = page.View();
    // Without "href" find gives npos, and std::min turns that into the whole length: `rest`
    // becomes empty, and the test of link and name below reports it.
    rest.remove_prefix(std::min(rest.find("href"), rest.size()));
    // Each call uses up the text it has read, so the order matters. `href="/out/a.zip">a.zip</a>
    // (1.5 MB)` gives the link "/out/a.zip", the name "a.zip" and a size of 1500000.
    const DString link = TakeBetween(rest, "\"", '"');
    DString name = TakeBetween(rest, ">", '<');
    name.Saca_EspaciosTabs_AntesDespues();
    const double size = TakeBetween(rest, "(", ')').atof() * kMegabyte;
    // "The server's reply can't be understood."
    if (!link.strlen() || !name.strlen()) return Fail(error, PtrIdiomaDef->DudazUZI[21001]);
    zip = InMapsFolder(name);
    monitor.Process = "";
    // A size that is missing, not positive or 1e12 and above is passed as -1; the limit also keeps
    // llround within its range.
    return client_.DescargaHTTP_ZKV_File(DString(service) << link, zip, error, &monitor, nullptr, nullptr,
                                         false, nullptr,
                                         size > 0 && size < kLargestSize ? std::llround(size) : -1);
}

bool TDescargador_Dem_Nima::Descarga(DString& error) {
    monitor.Process = PtrIdiomaDef->Mapas[36];  // "Connecting to the server..."
    DString service, message;
    if (!Obten_URL_Server(service, message, error)) return false;
    TStringNomFitx zip;
    if (Descarga_NIMA(service, zip, error)) return DesenzipaF(zip, error);
    // After the user's own stop the service's message would explain nothing, so it is left out.
    if (!monitor.HayStop() && message.strlen()) error << " " << message;
    return false;
}

// The extract is the archive's largest file.
bool TDescargador_Dem_Nima::DesenzipaF(const TStringNomFitx& zip, DString& error) {
    // "The download is damaged. Nothing has been changed."
    if (!TFitxUtils::Verifica_Existencia_Archivo(zip)) return Fail(error, PtrIdiomaDef->DudazUZI[292]);
    VectorS<DString> names;
    VectorS<long long> sizes;
    TStringNomFitx entry;
    GetListaZipZSize(zip, names, sizes);
    long long largest = 0;
    for (int i = 0; i < names.Numero(); i++)
        if (sizes[i] > largest) largest = sizes[i], entry = names[i];
    result = zip;
    result.Cambia_Ext("FIL");
    // `largest` stays 0 for an archive that is empty or holds only empty files. A download that is
    // itself named ".FIL" would be overwritten while being read, hence the comparison.
    if (!largest || result == zip || !Desenzipa(zip, entry, result))
        return Fail(error, PtrIdiomaDef->Mapas[21953]);  // "The server has no heights of this place."
    TFitxUtils::Delete_File(zip);
    return true;
}

void TDescargador_Dem_Nima::AskWhereToKeep() {
    TStringNomFitx chosen = result;
    // The user chooses the name of the HDR file that is written at the end; the raw FIL file moves
    // to the same place and base name first.
    chosen.Cambia_Ext("HDR");
    // "Save the download as"
    if (Get_Nombre_Archivo(TA_RelievesCrear, chosen, GNA_Destino, PtrIdiomaDef->Mapas[33])) {
        chosen.Cambia_Ext("FIL");
        MoveResultTo(chosen);
    }
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    const int wgs84 = 0;
    TStringNomFitx header = result;
    header.Cambia_Ext("HDR");
    Tdem grid;
    DString error;
    // Runs after a cancelled dialog too, then in the maps folder. If reading or writing fails, the
    // FIL file stays and `result` still names it.
    if (bool unplaced; !grid.Importa_DEM_TXT_Arcview(result, unplaced, error, &degrees, &wgs84, nullptr) ||
                       !grid.GravateComo(header, error, nullptr, nullptr))
        return void(ElemsIO.MessageBoxIO(error, PtrIdiomaDef->ProgramName(), MB_Error));
    // exchange gives Delete_File the old path while `result` takes the grid's name, so the raw
    // file goes only once the grid is written.
    TFitxUtils::Delete_File(std::exchange(result, grid.nombre));
}
