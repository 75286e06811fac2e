#pragma once
#include <atomic>
#include <mutex>
#include <vector>

#include "base/DString.h"
#include "base/TStringNomFitx.h"

class TFicheroZKV;
struct TPuntoGrados;

// One rectangle of a grid file. Everything is in arc seconds, longitudes positive to
// the west. Node (row, column) is at column + row * columns, from the south-east corner.
class TDatumSubRejilla {
public:
    struct Nodo {
        float lat, lon, precision_lat, precision_lon;
    };

    DString nombre;

    bool Lee(TFicheroZKV& file, int records);
    bool Contains(double x, double y) const { return east_ <= x && x <= west_ && south_ <= y && y <= north_; }
    bool Convert(double& x, double& y, bool forward) const;
    const Nodo& GetPuntMalla(int column, int row) const {
        return nodes_[static_cast<size_t>(row) * columns_ + column];
    }

private:
    double east_ = 0, south_ = 0, north_ = 0, west_ = 0, latStep_ = 0, lonStep_ = 0;
    int rows_ = 0, columns_ = 0;
    std::vector<Nodo> nodes_;
};

// An NTv2 grid file (*.gsb), which shifts points from one datum to another.
//
// Lee() reads only the names of the datums; the grid follows at the first conversion,
// whichever thread makes it. A damaged file converts nothing, ever.
class TDatumFileNTV2 {
public:
    DString fromSystem, toSystem, tipo;

    bool Lee(const TStringNomFitx& file, DString& error);
    // Forward adds the shifts, backward subtracts them. False: the point lies outside.
    bool Convert(double& lon, double& lat, bool forward) const;
    bool Convert(TPuntoGrados& point, bool forward) const;

private:
    bool Lee_Cabecera_General(TFicheroZKV& file);
    void LeeTodo();
    const TDatumSubRejilla* Busca_SubRejillaCoords(double x, double y) const;

    TStringNomFitx file_;
    int numGrids_ = 0, numRecords_ = 0;
    double factor_ = 3600;  // grid units in a degree
    bool error_ = true;
    mutable std::once_flag read_;
    std::vector<TDatumSubRejilla> grids_;
};
