#pragma once
#include <optional>
#include <string_view>
#include <vector>

#include "elements/TElementoGPS.h"
#include "elements/fields/TCampos.h"
#include "geo/projections/TProyeccion.h"

// How a table of points in a text file is to be read. Its own file is XML: "VarnoGPSSchemaTextFile".
class TSchemaImportDataGPS : public TElementoGPS {
public:
    static constexpr auto kIgnored = TEnumCampo(-1);

    TSchemaImportDataGPS();

    TCampos fields;           // of the columns, or Ignored
    DString separators;       // each of them ends a column
    DString innerSeparators;  // runs of them split a column again
    TProyeccion projection;   // of CAMPO_CoordX and CAMPO_CoordY; degrees at first
    int datum = 0;
    // Before the dialog: whether it offers that. After it: a line without a point begins a new leg. Not
    // stored.
    bool blankLinesEndLegs = false;

    // Where a line with these values lies, on the internal datum; none when it tells no place. A column may
    // name the zone of each line.
    // Its numbers stand in the unit and with the shift of the projection.
    static bool IsAltitude(TEnumCampo column);
    // `decimal`: what DecimalMark says of the table.
    std::optional<TPuntoCoord> Position(const std::vector<std::string_view>& values, char decimal) const;

    // "." or "," before the decimals of the whole table, as one of its places or altitudes tells; 0: none
    // does. An altitude then is written as in the user's language.
    char DecimalMark(const TStringNomFitx& table) const;
    static double Altitude(std::string_view value, char decimal);

    // Whether the table writes its dates as in America. One that can't be read the other way tells it for
    // all; if none does, they are as the user's desktop has them.
    bool MonthComesFirst(const TStringNomFitx& table) const;

    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr,
                     const char* options = nullptr) override;
    // A file that can't be used changes nothing.
    bool LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr, bool = false,
               const char* options = nullptr) override;
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) override {
        return LeeEx(file, error, monitor);
    }
};
