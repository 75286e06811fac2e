#pragma once
#include <vector>

#include "base/TStringNomFitx.h"

class TBalizas;
class TBalizasBase;
class TItemXML;
class TRuta;
class TVolGPS;
struct TDatosVersionGPS;
struct TEventoGPSMonitor;

namespace garmin {

// A unit that mounts as a disk, as its "Garmin/GarminDevice.xml" describes it. Folders that would lie outside
// its volume are left out. Downloads skip unreadable files, which the monitor notes; uploads write copies
// under free names, and throw TErrorPr.
class GarminDisk {
public:
    static bool FindDescription(const TStringNomFitx& root, TStringNomFitx& file);
    bool Lee_GarminDevices_xml(const TStringNomFitx& root);  // false: there is none that can be read
    bool IsRead() const { return read_; }

    void Identify(TDatosVersionGPS& version) const;

    void ReadTracks(VectorP<TVolGPS>& tracks, TEventoGPSMonitor& monitor) const;
    void ReadWaypoints(VectorP<TBalizas>& files, TEventoGPSMonitor& monitor) const;
    void ReadRoutes(VectorP<TRuta>& routes, TEventoGPSMonitor& monitor) const;
    void Write(const TVolGPS& track, TEventoGPSMonitor& monitor) const;
    void Write(const TBalizasBase& waypoints, TEventoGPSMonitor& monitor) const;
    void Write(const TRuta& route, TEventoGPSMonitor& monitor) const;

private:
    struct Entry {
        TStringNomFitx folder;
        DString baseName, extension;  // without a name: all files of that extension
        bool operator==(const Entry&) const = default;
    };
    using TFileTypeGarminUSB = std::vector<Entry>;

    void Lee_Item_File_XML(const DString& dataType, const TItemXML& file, const TStringNomFitx& root);
    static std::vector<TStringNomFitx> FilesOf(const Entry& entry);
    std::vector<TStringNomFitx> GpxFiles(bool withThoseSent) const;
    static const Entry& Target(const TFileTypeGarminUSB& type, const char* extension);

    bool read_ = false;
    DString model_, software_, serial_;
    TFileTypeGarminUSB gpx_a_unidad, gpx_de_unidad, cursos_a_unidad, fit_de_unidad, historial_de_unidad;
};

}  // namespace garmin
