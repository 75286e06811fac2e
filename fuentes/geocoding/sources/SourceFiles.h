#pragma once
#include <memory>

#include "formats/dbf/TParserDBF.h"

class TMapa;
class TMapaVectorial;
class TPolilineaCoords;

// The tables and shapefiles that a map is made from. Their names and those of their columns may be in any
// letter case. Texts come in the program's code page; `codepage` 0 takes them as UTF-8, or else as Western.

class SourceTable {
public:
    bool Open(const TStringNomFitx& name, int codepage);
    int Count() const { return table_.Numero(); }
    bool Has(const char* column) const { return table_.GetNumCampo(column) >= 0; }
    // A column that isn't there throws a std::runtime_error, which names it and the table.
    long long Number(int row, const char* column);
    DString Text(int row, const char* column);

private:
    DString Cell(int row, const char* column, const char* failure);

    TParserDBF table_;
};

class SourceShapes {
public:
    SourceShapes();
    ~SourceShapes();

    // A shapefile, or the ".imp" file of one. False appends the reason.
    bool Open(const TStringNomFitx& name, int codepage, TMonitorProc& monitor, DString& error);
    int Count() const;
    TPolilineaCoords& Shape(int i) const;  // with what the table's template makes of its row
    int Row(int shape) const;              // in `table`

    SourceTable table;

private:
    std::unique_ptr<TMapa> map_;
    TMapaVectorial* vectors_ = nullptr;
};

TStringNomFitx SourceFile(const TStringNomFitx& folder, const char* name);
