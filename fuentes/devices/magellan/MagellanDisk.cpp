#include "devices/magellan/MagellanDisk.h"

#include "devices/TProtocolo.h"
#include "devices/UnitFiles.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TDiccionarioZKV.h"

namespace {

TDiccionarioZKV ReadValues(const TStringNomFitx& file) {
    TDiccionarioZKV values;
    if (DString error; !values.LeeFitx(file, error)) throw_TErrorPr(false, error, "");
    values.Saca_EspaciosTabs_AntesDespues();
    return values;
}

TStringNomFitx FolderNamed(const TStringNomFitx& root, const DString& name, const char* fallback,
                           bool mustExist) {
    TStringNomFitx folder;
    if (!PathOnUnit(root, name.View(), folder) ||
        (mustExist && !TFitxUtils::Verifica_Existencia_Carpeta(folder)))
        if (!PathOnUnit(root, fallback, folder)) folder = root;
    return folder;
}

}  // namespace

std::vector<TStringNomFitx> MagellanDisk::Folder::Files() const { return FilesOnUnit(path, extension); }

MagellanDisk::Format MagellanDisk::SelectDataProtocol(const TStringNomFitx& root, const char* relative,
                                                      TStringNomFitx& file) {
    if (FindOnUnit(root, relative, file)) return kOwnFiles;
    return FindOnUnit(root, std::string("sys/") + relative, file) ? kGpx : kNone;
}

bool MagellanDisk::Open(const TStringNomFitx& root) {
    format = SelectDataProtocol(root, kIdentity, identity);
    if (format == kNone) return false;
    TDiccionarioZKV names;
    if (TStringNomFitx file; SelectDataProtocol(root, "usbtrans/language.dat", file))
        names = ReadValues(file);
    else
        names.Lee_Lineas("Routes=Routes\nTrackLogs=Track Logs\nMyPOIs=My POIs\n");
    const bool gpx = format == kGpx;
    routes = {FolderNamed(root, names["Routes"], "Routes", false), gpx ? "gpx" : "rte"};
    tracks = {FolderNamed(root, names["TrackLogs"], "Tracks", true), gpx ? "gpx" : "log"};
    waypoints = {FolderNamed(root, names["MyPOIs"], "Waypoints", true), gpx ? "gpx" : "upt"};
    return true;
}

void MagellanDisk::ReadIdentity(TDatosVersionGPS& version) const {
    const TDiccionarioZKV values = ReadValues(identity);
    const bool gpx = format == kGpx;
    version.name = values[gpx ? "Model name" : "Model"];
    version.version = DString(version.name) << " ";
    if (const DString device = values["USB Device"]; !gpx && device.strlen()) {
        version.software = values["SW Version"];
        version.version << version.software << " " << device;
    }
    version.serial = values[gpx ? "Serial number" : "Serial Number"];
}
