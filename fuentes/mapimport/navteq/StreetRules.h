#pragma once
#include <unordered_map>
#include <unordered_set>

#include "mapimport/JobWork.h"

class SourceTable;
class TPolilineaCoords;

// What a Navteq delivery says of a street beyond its template.

// One record of the streets, whose template has made its functional class its layer.
struct NavteqStreet {
    TPolilineaCoords& line;
    SourceTable& table;
    int row;

    bool Is(const char* column, const char* value = "Y") const;  // false too without such a column
    void Ajusta_Velocidad_Routing() const;                       // to what is really driven there
    bool Calcula_Capa_Navteq() const;                            // sets its layer; false: nobody may use it
};

// The table "Cdms.dbf".
struct NavteqConditions {
    NavteqConditions(SourceTable& table, TMonitorProc& monitor);

    std::unordered_set<long long> closedLinks, tollLinks;
    std::unordered_set<long long> turnBans;  // the ids of those conditions
};
