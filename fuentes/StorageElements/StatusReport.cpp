#include "StorageElements/StatusReport.h"

#include <sys/stat.h>

#include <ctime>

#include "StorageElements/TStorageElementBase.h"
#include "base/MessageBoxCodes.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "files/archives/Zip.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

namespace {

struct Report {
    std::string prefix;
    DevicePaths folders;
    DevicePath settings;
    DevicePaths files;  // under their own names
};

DevicePath OwnFolder() { return Below(TStringNomFitx(TStringNomFitx::Ret_Path_AppData()).c_str(), ""); }

std::string Formatted(time_t when, const char* format) {
    tm local{};
    char text[32];
    return {text, strftime(text, sizeof text, format, localtime_r(&when, &local))};
}

Report OfProgram() {
    Config->Flush();
    Report report{Registro.EsVarnoGPS_Ulsen() ? "VarnoGPS_Ulsen_" : "VarnoGPS_Perdo_",
                  {TStringNomFitx(TStringNomFitx::Ret_Path_Exe()).c_str()},
                  Config->File().c_str(),
                  {}};
    auto& groups = Config->Directorios;
    for (TConfigDirs* group : {&groups.Maps2, &groups.Vuelos, &groups.Balizas, &groups.Rutas}) {
        group->Init(false);
        for (int i = 0; group->Existe(i); i++) report.folders.push_back((*group)[i].c_str());
    }
    for (const char* name : {"varnogps.log", "varnogps.old", DeviceIdentity::kFile})
        report.files.push_back(Below(OwnFolder(), name));
    return report;
}

Report Read_Datos_Create_Status_Report_Druvel(const DeviceLayout& device) {
    Report report{device.name + "_", {device.prg_dir}, device.settings, {}};
    for (const DevicePaths& folders : {device.maps, device.data})
        report.folders.insert(report.folders.end(), folders.begin(), folders.end());
    for (const char* name :
         {"varnogps_log.txt", "varnogps_log.OLD", "Report_DruvelLoader.txt", DeviceIdentity::kFile})
        report.files.push_back(Below(device.prg_dir, name));
    if (!device.identity.unit.empty())
        report.files.push_back(Below(VolumeRoot(device.identity.unit), "updatelog.txt"));
    return report;
}

// Such a device has made its report itself.
TStringNomFitx CopyAndroidReport(const DeviceLayout& device) {
    TIteradorFitx made((device.prg_dir + "/Druvel_Android_*.zip").c_str());
    const TStringNomFitx target =
        made.Siguiente() ? Below(OwnFolder(), made.nom_fitx_ext().View()).c_str() : "";
    if (!MayReplace(target.c_str())) return {};
    const bool copied = target.strlen() && TFitxUtils::Copy_File(made, target);
    // "The device's report has been copied to the...", "The device has made no report. Make one in..."
    TellUser(PtrIdiomaDef->Menu[copied ? 538 : 539], copied ? MB_Information : MB_Error);
    return copied ? target : TStringNomFitx();
}

bool Pack(const Report& report, const std::string& name, const TStringNomFitx& archive) {
    VectorS<TStringNomFitx> files, temporary;
    VectorS<DString> entries;
    const auto addText = [&](const std::string& text, const std::string& entry) {
        const TStringNomFitx file = GestorArchivosTemporales.Nuevo("log");
        temporary.Anyade(file);
        if (!text.empty() && WriteSmallFile(file.c_str(), text))
            files.Anyade(file), entries.Anyade(entry.c_str());
    };
    addText(WithoutSecrets(SmallFile(report.settings)), "gps_ini");
    for (const DevicePath& file : report.files)
        if (IsFile(file)) files.Anyade(file.c_str()), entries.Anyade(LastName(file).c_str());
    addText(Create_Device_DataTree_Log(report.folders), name + ".log");
    const bool packed = Enzipa(archive, files, entries);
    for (const TStringNomFitx& file : temporary) GestorArchivosTemporales.Fin(file);
    return packed;
}

void ListFolder(const std::filesystem::path& folder, std::string& listing) {
    std::error_code unreadable;
    std::set<std::filesystem::path> entries;
    for (std::filesystem::directory_iterator entry(folder, unreadable), end; !unreadable && entry != end;
         entry.increment(unreadable))
        entries.insert(entry->path());
    if (unreadable && entries.empty()) return;
    std::string lines;
    long long blocks = 0;
    std::vector<std::filesystem::path> below;
    for (const std::filesystem::path& entry : entries) {
        struct stat about {};
        if (lstat(entry.c_str(), &about)) continue;
        std::string rights = S_ISDIR(about.st_mode)   ? "drwxrwxrwx"
                             : S_ISLNK(about.st_mode) ? "lrwxrwxrwx"
                                                      : "-rwxrwxrwx";
        for (size_t i = 1; i < rights.size(); i++)
            if (!(about.st_mode & S_IRUSR >> (i - 1))) rights[i] = '-';
        lines += rights +
                 DString()
                     .Dsprintf(" %2d %d %d %9lld ", int(about.st_nlink), int(about.st_uid), int(about.st_gid),
                               (long long)about.st_size)
                     .c_str() +
                 Formatted(about.st_mtime, "%Y-%m-%d %H:%M ") + entry.filename().string() + "\n";
        blocks += about.st_blocks / 2;  // in kilobytes
        if (S_ISDIR(about.st_mode)) below.push_back(entry);
    }
    listing += folder.string() + ":\ntotal " + std::to_string(blocks) + "\n" + lines + "\n";
    for (const std::filesystem::path& each : below) ListFolder(each, listing);
}

}  // namespace

std::string WithoutSecrets(std::string_view settings) {
    std::string safe;
    for (const auto part : std::views::split(settings, '\n')) {
        const std::string_view line(part.begin(), part.end());
        const std::string key = Capitals(line.substr(0, line.find('=')));
        const auto secret = [&](const char* word) { return key.find(word) != key.npos; };
        const bool blanked =
            key.size() < line.size() &&
            std::ranges::any_of(std::array{"PASS", "PWD", "TOKEN", "SECRET", "KEY", "CREDEN", "CLAVE"},
                                secret);
        safe.append(blanked ? line.substr(0, key.size() + 1) : line).append("\n");
    }
    return safe;
}

std::string Create_Device_DataTree_Log(const DevicePaths& folders) {
    std::string listing;
    for (const DevicePath& folder : folders) ListFolder(folder, listing);
    return listing;
}

TStringNomFitx Create_Status_Report(const DeviceLayout* device) {
    if (device && device->Is("Android")) return CopyAndroidReport(*device);
    const Report report = device ? Read_Datos_Create_Status_Report_Druvel(*device) : OfProgram();
    const std::string name =
        PlainFileName(report.prefix + Formatted(time(nullptr), "%Y%m%d_%H%M_report")).c_str();
    const TStringNomFitx archive = Below(OwnFolder(), name + ".zip").c_str();
    DString error;
    const bool made = RunDeviceJob(name.c_str(), error,
                                   [&](DString&, TMonitorProc*) { return Pack(report, name, archive); });
    // "The status report is ready. It holds no...", "The status report could not be made."
    DString outcome = PtrIdiomaDef->Menu[made ? 764 : 424];
    if (made) outcome << "\n" << archive;  // not every desktop shows the folder
    TellUser(outcome, made ? MB_Information : MB_Error);
    return made ? archive : TStringNomFitx();
}
