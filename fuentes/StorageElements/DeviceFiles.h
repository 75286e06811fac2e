#pragma once
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"

// Paths and small files of devices. Folders have no final "/". What a device says is never trusted.

using DevicePath = std::string;
using DevicePaths = std::vector<DevicePath>;

// `relative`, with "/" or "\", below the folder; what exists of it in its own letter case. "" when it would
// leave the folder.
DevicePath Below(const DevicePath& folder, std::string_view relative);
DevicePath Above(const DevicePath& path);
std::string LastName(const DevicePath& path);
bool LiesIn(const DevicePath& path, const DevicePath& folder);  // or is it
std::string VolumeOf(const DevicePath& path);                   // "": the computer's own disk
DevicePath VolumeRoot(const std::string& volume);

bool IsFile(const DevicePath& path);
bool IsFolder(const DevicePath& path);
std::string SmallFile(const DevicePath& file);  // "" when it is missing, or too large for settings
bool WriteSmallFile(const DevicePath& file, std::string_view bytes);
std::string Capitals(std::string_view text);
DString Joined(const DevicePaths& folders);  // by ","

// "RegInfo.ini": who a device, a card or an installation is.
struct DeviceIdentity {
    static constexpr char kFile[] = "RegInfo.ini", kDesktopProduct[] = "VarnoGPS Perdo";

    std::string id, version, os, product, unitType, card;
    std::string unit;  // the volume of the file; "" without a unit type

    // False too for a program that is too old to tell its product and unit type; the texts are read all the
    // same.
    bool Read_Device_Id_From_RegInfo_ini(const DevicePath& file);
    int Version_Programa_100() const;  // "2.5" is 250
    std::string Model() const { return product.substr(0, product.find(' ')); }
    std::string FolderName() const;  // the id, fit for a folder of the computer
    bool IsPelmira() const;          // of any kind
    bool IsAndroid() const { return os == "Android"; }
    bool IsiDevice() const { return os == "iPhone" || os == "iPad"; }
    bool IsTablet() const { return product == "Druvel"; }
    bool operator==(const DeviceIdentity&) const = default;
};
