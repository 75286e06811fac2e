/*
 * Builds folders that look like mounted GPS units, a memory card and a Garmin disk, and points the
 * search for devices at them through an environment variable. SetUp has to run before any of them
 * is plugged in, since they are laid below the folder that it fills in. Plug and PlugCard only
 * write files, so a test calls Scanned afterwards to have them found, whereas PlugGarminDisk scans
 * by itself.
 */
#pragma once
#include <fstream>

#include "StorageElements/TListStorageElements.h"
#include "StorageElements/TStorageElementDruvel_Pocket.h"
#include "StorageElements/TStorageElement_GPS_Serial.h"
#include "view/WithController.h"
#include "view/commands/DeviceCommands.h"

// Devices are folders below `volumes`.
class WithDevices : public WithController {
protected:
    using Unit = TStorageElementDruvel_Pocket;
    struct Model {
        std::string product, program, settings, data;  // the last three from the volume's root
    };
    // Its data lie within its program folder; the others' beside it.
    static inline const Model kTolvane{"Tolvane", "Druvel/Druvel_Tolvane.exe", "Druvel", "Druvel/DruvelData"};
    static inline const Model kBrisko{"Brisko", "Druvel/Druvel_Brisko.exe", "Druvel", "DruvelData"};

    void SetUp() override {
        WithController::SetUp();
        volumes = raiz / "volumes";
        std::filesystem::create_directories(volumes);
        setenv("VARNOGPS_VOLUMES", volumes.c_str(), true);
    }
    // An ofstream makes no folders, so the parents come first. Binary mode keeps each \r\n as
    // written, and a file that already exists is replaced.
    static void Put(const Path& file, const std::string& text) {
        std::filesystem::create_directories(file.parent_path());
        std::ofstream(file, std::ios::binary) << text;
    }
    // A file that cannot be opened gives an empty string, the same as an empty file.
    static std::string Text(const Path& file) {
        return (std::stringstream() << std::ifstream(file).rdbuf()).str();
    }
    static std::string IdentityOf(const std::string& product, const std::string& unitType) {
        return "devid=1234*x\r\nversion=2.5\r\nproduct=" + product + "\r\nunittype=" + unitType + "\r\n";
    }

    Path Plug(const Model& model, const char* volume = "UNIT") {
        const Path root = volumes / volume;
        // Lists a folder twice, on the unit and on its card, parted by a semicolon: for kBrisko,
        // "Data" gives \Flash\DruvelData\Data;\SDCard\DruvelData\Data.
        const auto both = [&](const char* folder) {
            return "\\Flash\\" + model.data + "\\" + folder + ";\\SDCard\\DruvelData\\" + folder;
        };
        Put(root / model.program, "old program");
        Put(root / model.settings / "RegInfo.ini", IdentityOf(model.product, "Flash"));
        Put(root / model.settings / "gps.ini",
            "[Directorios]\r\nData=" + both("Data") + "\r\nMaps2=" + both("Maps") +
                "\r\nSpeedCams=" + both("Radars") + "\r\n[Com]\r\nFtp_Password=hush\r\n");
        for (const char* file : {"Data/Tracklog/monday.trk", "Maps/home.txt", "Radars/old.wpt"})
            Put(root / model.data / file, "the user's");
        return root;
    }
    Path PlugCard(const std::string& product) {
        Put(volumes / "CARD/DruvelData/RegInfo.ini", IdentityOf(product, "SDCard"));
        for (const char* folder : {"Data", "Maps"})
            std::filesystem::create_directories(volumes / "CARD/DruvelData" / folder);
        return volumes / "CARD";
    }
    TStorageElement_GPS_Serial* PlugGarminDisk() {
        Put(volumes / "GARMIN/Garmin/GarminDevice.xml",
            "<Device><Model><Description>Trail</Description></Model><MassStorageMode><DataType>"
            "<Name>GPSData</Name><File><Location><Path>GPX</Path><FileExtension>gpx</FileExtension></"
            "Location>"
            "<TransferDirection>InputOutput</TransferDirection></File></DataType></MassStorageMode></"
            "Device>");
        Scanned();
        return Devices(*view).First<TStorageElement_GPS_Serial>();
    }
    // The comma finishes the scan before the first unit is looked up, so the answer reflects the
    // folders as they are now.
    Unit* Scanned() { return Devices(*view).Scan_Th(), Devices(*view).First<Unit>(); }

    Path volumes;
};
