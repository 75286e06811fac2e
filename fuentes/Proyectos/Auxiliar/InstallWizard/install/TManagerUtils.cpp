/*
 * Turns what the search found into rows the user can tick, the ticked rows into targets with their
 * folders, and then installs on those. Control goes from GetDevices to GetDevicesToInstall to
 * DoInstallProducts, which share `devices`, `targets` and `products`; the checks and the
 * installing itself are left to client_. Rows and targets hold plain pointers to elements of the
 * search, so they are only good until its list is made anew. GetProducts, GetDevicesToInstall and
 * Version_Check build their result in a local and store it only on success.
 */
#include "install/TManagerUtils.h"

#include "StorageElements/TStorageElementDruvel_Pocket.h"
#include "StorageElements/TStorageElementDruvel_VarnoGPS_PC.h"
#include "base/TRegistra.h"
#include "files/folders/TFitxUtils.h"
#include "install/InstallationFolders.h"
#include "install/Texts.h"

namespace downloader {

namespace {

using Unit = TStorageElementDruvel_Pocket;
using Installation = TStorageElementDruvel_VarnoGPS_PC;

constexpr int kMarginPercent = 110;  // of what the products take

// Some models keep maps in one of their memories only.
std::optional<TManagerUtils::Memory> OnlyMemory(const Unit& unit) {
    // Tolvane is asked first, so it means Card even if IsTablet holds too. No value means that the
    // model leaves the choice open and the row's memory counts.
    if (unit.Identity().product == "Tolvane") return TManagerUtils::Memory::Card;
    if (unit.Identity().product == "Mostel" || unit.Identity().IsTablet()) return TManagerUtils::Memory::Own;
    return {};
}

// The folder that lies in that memory; else the first.
DevicePath FolderIn(const DevicePaths& folders, TManagerUtils::Memory memory, const Unit& unit) {
    // The volume with the settings counts as the device's own memory, any other as its card. With
    // settings on A and folders on A and B, Own gives the one on A and Card the one on B.
    const std::string own = VolumeOf(unit.Layout().settings);
    for (const DevicePath& folder : folders)
        if ((VolumeOf(folder) == own) == (memory == TManagerUtils::Memory::Own)) return folder;
    // Without folders the path is empty, which CheckInst reports as a fault.
    return folders.empty() ? "" : folders[0];
}

TInstallDevice TargetOf(const TManagerUtils::DeviceRow& row) {
    TInstallDevice target;
    target.name = row.name;
    target.id = row.element->Identity().id;
    if (auto* const unit = dynamic_cast<Unit*>(row.element)) {
        // A model with only one memory for maps overrules the row, whose `memory` starts as Own
        // even if nobody chose it.
        const TManagerUtils::Memory memory = OnlyMemory(*unit).value_or(row.memory);
        target.device = unit;
        // The app on such a phone takes maps at the root of what it serves.
        target.maps = unit->Identity().IsiDevice() ? "FTP1:/" : FolderIn(unit->Layout().maps, memory, *unit);
        target.data = FolderIn(unit->Layout().data, memory, *unit);
        target.radars = unit->Layout().cameras;
    } else if (const auto* const installation = dynamic_cast<Installation*>(row.element)) {
        const auto folders = InstallationFolders::Of(installation->Folder());
        target.maps = folders.maps;
        target.data = folders.tracks;
    }
    RegistraComun(("path mapas " + std::string(target.name) + " =" + target.maps + " . data=" + target.data +
                   " . radars=" + target.radars)
                      .c_str());
    return target;
}

// What keeps a target from being used, in lines; "" when nothing does.
std::string CheckInst(const TInstallDevice& target) {
    // Faults are gathered, so one message can name the ID, the maps and the data together. An
    // empty radars folder is no fault.
    std::string faults;
    if (target.id == "NA" || target.id == "NA*0F") faults += "  - machineID = " + target.id + "\r\n";
    if (target.maps.empty()) faults += "  - mapsPath = \r\n";
    if (target.data.empty()) faults += target.device ? "  - dataPath = \r\n" : "  - vuelosPath = \r\n";
    return faults;
}

}  // namespace

TManagerUtils::~TManagerUtils() { job.reset(); }  // it works with the other members

// ---- The account

void TManagerUtils::SetIdioma(const DString& code) {
    constexpr std::string_view kLanguages[] = {"es", "fr", "de", "ca", "pl", "he", "it", "nl", "pt"};
    // The code has to match exactly: "pt" stays, while "pt-BR" becomes "en".
    language = std::ranges::count(kLanguages, code.View()) ? code : DString("en");
}

bool TManagerUtils::GetProducts(DString& error, TMonitorProc* monitor) {
    // Filled apart, so that a failed call leaves the earlier products as they were.
    std::vector<TProduct> bought;
    if (!client_.Server_User_Products(session, token, user, bought, language, error, monitor)) return false;
    products = std::move(bought);
    return true;
}

bool TManagerUtils::IsAnyInstalled() const { return std::ranges::any_of(products, &TProduct::installed); }

// ---- The devices

void TManagerUtils::GetDevices() {
    // The old rows are kept just to compare with. The targets go as well, since they point to
    // elements that the list may no longer have.
    const std::vector<DeviceRow> before = std::exchange(devices, {});
    targets.clear();
    RegistraComun("Devices/installations detected:");
    for (int i = 0; i < search.Devices().Numero(); i++) {
        auto* const element = dynamic_cast<TStorageElementBase*>(search.Devices().ElemN(i));
        // An entry that isn't a TStorageElementBase gives a null element, and both casts give null
        // for that too, so it is skipped here.
        if (!dynamic_cast<Unit*>(element) && !dynamic_cast<Installation*>(element)) continue;
        DeviceRow row{{}, element};
        element->Nom__Elemento(row.name);
        RegistraComun(DString("   -  Name=") << row.name);
        if (dynamic_cast<Installation*>(element))
            row.name = Text("Txt.MgrDevices.Txt.ThisComputer") << " (" << row.name << ")";
        const size_t place = devices.size();
        // Place and name must both agree: a device that moves from row 1 to row 0 loses its tick.
        // The memory chosen before isn't carried over.
        row.selected = place < before.size() && before[place].selected && before[place].name == row.name;
        devices.push_back(row);
    }
    if (devices.empty()) RegistraComun("   -  No devices/installation detected");
}

int TManagerUtils::GetSelectedDevices() const {
    return int(std::ranges::count(devices, true, &DeviceRow::selected));
}

TManagerUtils::DeviceRow* TManagerUtils::DeviceToAsk() {
    for (DeviceRow& row : devices) {
        const auto* const unit = dynamic_cast<Unit*>(row.element);
        if (!row.selected || !unit || OnlyMemory(*unit)) continue;
        const auto inOther = [&](const DevicePath& f) {
            return VolumeOf(f) != VolumeOf(unit->Layout().settings);
        };
        // Asks only when maps folders lie on both sides. With settings on A, folders on A and B
        // ask, folders on B alone don't, and an empty list doesn't, as any_of is false for it. An
        // earlier answer isn't looked at, so the row comes back for as long as it is ticked.
        if (std::ranges::any_of(unit->Layout().maps, inOther) &&
            !std::ranges::all_of(unit->Layout().maps, inOther))
            return &row;
    }
    return nullptr;
}

// ---- The targets

bool TManagerUtils::GetDevicesToInstall(long long& optionalKb, DString& error, TMonitorProc* monitor) {
    constexpr int kBytesPerKb = 1024;
    std::vector<TInstallDevice> chosen;
    for (const DeviceRow& row : devices) {
        if (!row.selected) continue;
        chosen.push_back(TargetOf(row));
        // The first ticked row with a fault ends the call, and `targets` is still what it was.
        const std::string faults = CheckInst(chosen.back());
        if (faults.empty()) continue;
        error = Text("Txt.MgrUtils.Err.DataDevice", {"\r\n--- " + std::string(row.name) + "\r\n" + faults});
        RegistraComun(DString("   TManagerUtils::CheckInst . ") << error);
        return false;
    }
    targets = std::move(chosen);
    optionalKb = client_.CheckDownloadFilesDevices(targets, products, monitor) / kBytesPerKb;
    return true;
}

void TManagerUtils::CheckInstallationSize() {
    for (TInstallDevice& target : targets) {
        target.hasRoom = true;
        target.free = target.required = 0;
        for (const DiskNeed& need : client_.InstallSizeRequired(target, products)) {
            // In KB, with the margin: 10,485,760 bytes are 10,240 KB and ask for 11,264.
            const long long required = need.bytes / 1024 * kMarginPercent / 100;
            const TStringNomFitx folder = need.folder.c_str();
            long long free = 0;
            // A phone only says yes or no.
            if (need.folder.starts_with("FTP1:"))
                free = TFitxUtils::Allow_Disk_Space(folder, unsigned(std::min<long long>(required, UINT_MAX)))
                           ? required
                           : 0;
            else
                TFitxUtils::Disk_Free(folder, free);
            RegistraComun(DString("   TManagerUtils::CheckInstallationSize . ")
                          << target.name << " . " << folder << " . free=" << free
                          << " . required=" << required);
            if (free < required) target.hasRoom = false;
            // Keeps the numbers of the tightest folder: one with 500 KB to spare replaces one with
            // 1000. The test for zero lets the first folder in, which with room to spare would not
            // be below the initial 0 - 0.
            if (free - required < target.free - target.required || !target.required)
                target.free = free, target.required = required;
        }
    }
}

bool TManagerUtils::DoInstallProducts(DString& error, TMonitorProc* monitor) {
    CheckInstallationSize();
    client_.allHaveRoom = true;
    bool all = true;
    for (const TProduct& product : products) {
        if (TMonitorProc::HayStop(monitor)) return false;
        // The call stands before `all`, so a product that fails doesn't keep the next ones from
        // being tried.
        all = client_.InstallProduct(targets, product, error, monitor) && all;
    }
    return all;
}

// ---- Updating itself

bool TManagerUtils::Version_Check(DString& error, TMonitorProc* monitor) {
    TUpdateOffer offer;
    if (!client_.Version_Check(offer, error, monitor)) return false;
    update = offer;
    return true;
}

// ---- The job

void TManagerUtils::StartSlowProcess(Job what) {
    // The old job has to end before the new one is made. With the assignment alone, the new one
    // would be built while the old one still existed.
    job.reset();
    job = std::make_unique<TDatosProcLentosD>(std::move(what));
}

void TManagerUtils::MonitorCancel() {
    // This doesn't wait, and the job object stays, so its end and its result can still be read.
    if (job) job->monitor->Cancelar();
}

}  // namespace downloader
