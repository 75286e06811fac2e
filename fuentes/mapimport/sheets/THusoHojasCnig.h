#pragma once
#include <unordered_map>

#include "mapimport/JobWork.h"

// One sheet of the national topographic map.
struct THusoHojaCnig {
    DString code;
    std::array<int, 2> zones{};  // UTM, of its planimetry and its altimetry
    double south = 0, north = 0, west = 0, east = 0;
    bool placed = false;         // those four are known
    std::array<bool, 2> used{};  // a file of that kind was met

    bool MapaRectOk(double latA, double latB, double lon1, double lon2) const {
        return south <= latB && north >= latA && west <= lon2 && east >= lon1;
    }
};

// The index of the sheets, "hojas.txt". A file such as "X0303B1_25.dgn" is of the sheet "0303B1".
class THusoHojasCnig {
public:
    void Lee(const TStringNomFitx& folder);                     // throws as a job's steps do
    THusoHojaCnig* BuscaHoja(const TStringNomFitx& sheetFile);  // null: none
    static int GetNumHoja(const TStringNomFitx& sheetFile);
    DString Reporta_Uso() const;  // the sheets of which no file was met

private:
    std::vector<THusoHojaCnig> sheets_;
    std::unordered_map<std::string, size_t> byCode_;
};
