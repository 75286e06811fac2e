#include "StorageElements/VolumeScan.h"

#include <future>
#include <thread>

#include "StorageElements/update/Installation.h"
#include "base/TRegistra.h"
#include "devices/TListaProtocolos.h"
#include "files/folders/TFitxUtils.h"

namespace {

constexpr auto kLongestWait = std::chrono::seconds(5);

struct Finding {
    DetectionCode code = DRIVE_Nothing;
    DevicePath file;
    DeviceIdentity card;
    std::optional<DeviceLayout> unit;
};

// False: it is the card of a model that keeps a program folder there too.
bool CheckInternalDriveGPS(const DevicePath& root) {
    DeviceIdentity identity;
    identity.Read_Device_Id_From_RegInfo_ini(Below(root, "Druvel/RegInfo.ini"));
    const std::string product = Capitals(identity.product), type = Capitals(identity.unitType);
    return !(product == "TOLVANE" && type == "STORAGE CARD") &&
           !(product.starts_with("PELMIRA") && type == "SD CARD") &&
           !(product == "BRISKO" && type == "SDMMC");
}

// One whose update was broken off, or that only its label tells.
std::optional<DeviceLayout> DamagedUnit(const DevicePath& root, bool byLabel) {
    DeviceLayout unit;
    for (const char* folder : {"Druvel", "Lunaro", "zelnav"})
        if (const DevicePath program = Below(root, folder); Installation::IsBrokenOff(program)) {
            if (!unit.Read(Below(Installation::OldProgram(program), "gps.ini")))
                unit.Read(Below(program, "gps.ini"));
            DeviceLayout broken;
            broken.identity = unit.identity, broken.name = unit.name;
            broken.prg_dir = program, broken.settings = Below(program, "gps.ini");
            broken.damaged = true;
            return broken;
        }
    constexpr std::string_view kLabel = "label= ";
    const std::string autorun = byLabel ? SmallFile(Below(root, "autorun.inf")) : "";
    for (const auto part : std::views::split(autorun, '\n')) {
        std::string line(part.begin(), part.end());
        if (line.ends_with('\r')) line.pop_back();
        if (line.empty()) break;
        const size_t label = line.find(kLabel);
        if (label == line.npos) continue;
        unit.identity.product = line.substr(label + kLabel.size());
        if (!unit.identity.IsPelmira() && unit.identity.product != "Tolvane" &&
            unit.identity.product != "Brisko")
            continue;
        unit.name = "Druvel_" + unit.identity.product;
        unit.prg_dir = Below(root, "Druvel");
        unit.settings = Below(unit.prg_dir, "gps.ini");
        unit.damaged = true;
        return unit;
    }
    return {};
}

Finding LookAt(const std::string& volume) {
    const DevicePath root = VolumeRoot(volume);
    Finding found;
    if ((found.unit = DamagedUnit(root, false))) return found;
    found.code = SmellDriveGPS(root, found.file);
    if (found.code == DRIVE_Garmin || found.code == DRIVE_Magellan) return found;
    if (found.code == DRIVE_Card && found.card.Read_Device_Id_From_RegInfo_ini(found.file)) return found;
    if (found.code == DRIVE_Card || !found.code || !found.unit.emplace().Read(found.file)) {
        found.code = DRIVE_Nothing;
        found.unit = DamagedUnit(root, true);
    }
    return found;
}

void PlaceCard(const Finding& found, std::vector<DeviceLayout>& devices) {
    const auto owner = std::ranges::find_if(devices, [&](const DeviceLayout& unit) {
        return !unit.cardOnly && unit.identity.id == found.card.id;
    });
    if (owner != devices.end()) {
        if (owner->Requires_SD_extra() && !owner->damaged) owner->AttachCard(found.file, found.card);
    } else if (DeviceLayout card;
               !UpdateDescriptionFor(found.card).empty() && card.ReadLoneCard(found.file)) {
        devices.push_back(card);
    } else {
        const DeviceIdentity& c = found.card;
        RegistraComun(("Device not valid. Device=" + found.file + " Device ID=" + c.id +
                       " Version=" + c.version + " OS=" + c.os + " Product" + c.product +
                       " UnitType=" + c.unitType + " UnitLetter=" + c.unit + " CID=" + c.card)
                          .c_str());
    }
}

}  // namespace

DetectionCode SmellDriveGPS(const DevicePath& root, DevicePath& file) {
    const auto holds = [&](const char* name) { return IsFile(file = Below(root, name)); };
    if (DeviceIdentity identity; holds("DruvelData/RegInfo.ini"))
        if (identity.Read_Device_Id_From_RegInfo_ini(file); identity.IsAndroid()) return DRIVE_Unit;
    if (holds("DruvelData/AppData/gps.ini")) return DRIVE_UnitWithAppData;
    if (holds("Druvel/gps.ini") && CheckInternalDriveGPS(root)) return DRIVE_Unit;
    if (holds("DruvelData/RegInfo.ini")) return DRIVE_Card;
    if (holds("Lunaro/gps.ini")) return DRIVE_Lunaro;
    if (holds("zelnav/gps.ini")) return DRIVE_Zelnav;
    TStringNomFitx other;
    const UnitCode code = LProtocolos->SmellDriveGPS((root + "/").c_str(), other);
    file = other.c_str();
    return DetectionCode(code);
}

DevicePath UpdateDescriptionFor(const DeviceIdentity& card) {
    constexpr int kOneProgramForBoth = 250;
    const std::string model = card.Version_Programa_100() >= kOneProgramForBoth
                                  ? card.product.substr(0, card.product.find("Plus"))
                                  : card.product;
    const DevicePath file =
        Below(TStringNomFitx(TStringNomFitx::Ret_Path_Exe()).c_str(), "update/" + model + "/update.xml");
    return IsFile(file) ? file : "";
}

VolumeScan VolumeScan::Run() {
    VectorS<DString> names;
    DString joined;
    TFitxUtils::GetLogicalDriveStringsB(names, joined);
    std::map<std::string, std::future<Finding>> looking;
    for (const DString& name : names) {
        std::packaged_task<Finding(const std::string&)> task(LookAt);
        looking[name.c_str()] = task.get_future();
        std::thread(std::move(task), std::string(name.c_str())).detach();
    }
    VolumeScan scan;
    std::vector<Finding> cards;
    const auto deadline = std::chrono::steady_clock::now() + kLongestWait;
    for (auto& [volume, answer] : looking) {
        if (answer.wait_until(deadline) != std::future_status::ready) continue;
        const Finding found = answer.get();
        scan.volumes.insert(volume);
        if (found.unit) scan.devices.push_back(*found.unit);
        if (found.code == DRIVE_Card) cards.push_back(found);
        if (found.code == DRIVE_Garmin) scan.garminDisks.insert(volume);
    }
    for (const Finding& card : cards) PlaceCard(card, scan.devices);
    return scan;
}
