#pragma once
#include <unordered_map>

#include "geocoding/sources/SourceFiles.h"

// Shapes that are found by the id or the name of an area. Both searches join all shapes that match.
class AreaShapes {
public:
    bool Exists(long long id) const { return byId_.contains(id); }
    bool Extract(long long id, TPolilineaCoords& outline) const;
    bool Extract(const DString& name, TPolilineaCoords& outline);

    SourceShapes shapes;
    int foundByName = 0;

protected:
    bool Join(const std::vector<int>& parts, TPolilineaCoords& outline) const;

    std::unordered_map<long long, std::vector<int>> byId_;
    std::unordered_map<std::string, std::vector<int>> byName_;
};

// The boundaries of the areas of one level, in a Navteq source. A file that can't be read gives a warning.
class TMapaAdminBndy : public AreaShapes {
public:
    void Lee(const TStringNomFitx& file, TMonitorProc& monitor, int codepage = 0);
};

// Its named places. Each lies on a street, and stands for the areas on both sides of that.
class TMapaNamedPlc : public AreaShapes {
public:
    void Lee(const TStringNomFitx& file, TMonitorProc& monitor, int codepage = 0);
    void LeeStreets(const TStringNomFitx& table, TMonitorProc& monitor);

private:
    bool read_ = false;
    std::unordered_map<long long, int> byLink_;
};
