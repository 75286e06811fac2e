#pragma once
#include <unordered_map>

#include "files/TFicheroZKV.h"
#include "geocoding/builder/TAreaAdmin_CRT.h"

// Reads the countries, regions and cities of a map in the MP text format. A city's rectangle comes from its
// points. A file that can't be opened, or numbers beyond the format's limits, throw a std::runtime_error.
class TMpReader {
public:
    enum AreaType : int { Country = 0, Region = 0x10000, City = 0x20000 };
    struct Area : AreaDescription {
        long long parentId = -1;
    };

    // code page 0: as the file says
    TMpReader(const TStringNomFitx& file, int codepage, TMonitorProc& monitor);

    bool GetAdminAreas(std::vector<Area>& areas);  // in the order of the file; false: see `error`
    // Tells the areas of each kind apart, and those of maps that were joined into one file.
    static int GetNodeId(int number, AreaType type, int maps);

    DString error;

private:
    using Lines = std::vector<std::pair<DString, DString>>;  // keys and values
    struct RecordForm;

    bool NextSection(Lines& lines, DString& header);
    void ReadImgId(const Lines& lines);
    void ReadCountries(const Lines& lines);
    void ReadRecords(const Lines& lines, const RecordForm& form);
    void ReadCitiePOI(const Lines& lines, bool isCity);
    void Name(Area& area, int id, int level, const DString& label) const;
    void Add(const Area& area);

    TMonitorProc& monitor_;
    TFicheroZKV file_;
    const bool codepageGiven_;
    DString line_;
    int reported_ = 0, maps_ = 0;
    std::vector<Area> areas_;
    std::unordered_map<long long, size_t> byId_;
};
