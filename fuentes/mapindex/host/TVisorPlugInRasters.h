/*
 * Presents a picture that a plug-in decodes or encodes as one of the program's big images, so that
 * callers needn't know where its pixels come from. The short answers given here are read from map_
 * and wishes_, without a call to the plug-in. Saving goes from CreateBig through SaveNextLines, a
 * stripe at a time, to CloseSaving, which is also told of a cancel.
 */
#pragma once
#include <condition_variable>
#include <optional>

#include "drawing/imagefiles/TVisorGrandesBitmaps.h"
#include "mapindex/host/TAdvancedDatosDibPlugIn.h"
#include "mapindex/host/TInternetPlugInPriv.h"

struct CellCacheParams;

// A big image whose pixels come from a plug-in, or go to one: a GeoTIFF file, a web map.
//
// Any thread may ask for zones. They take turns, unless the plug-in says how many it serves at once.
class TVisorPlugInRasters : public TVisorGrandesBitmaps {
public:
    ~TVisorPlugInRasters() override;

    bool Abre(const TStringNomFitx& name, DString& error, bool, const char* options,
              TMonitorProc* monitor) override;
    void Deletea() override;
    bool Abierto() const override { return open_; }
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) override;
    // Two is the lowest parallelZones that gives true; with 0 or 1, zones have to take turns.
    bool ReadsInParallel() const override { return wishes_.parallelZones > 1; }
    bool Usar_Cache_Params(CellCacheParams& params) const;  // false: it wants no cache

    bool RecomendableLeerloTodo() const override { return map_.readWhole; }
    int Bits_Per_Pixel() const override { return map_.bitsPerPixel; }
    int RetornaNumeroNiveles() override { return wishes_.levels; }
    // The two numbers are ignored: the plug-in's wish holds for whatever is asked.
    bool RecellImage(int, int) override { return wishes_.canRecell; }
    bool Get_Escala_Capas(VectorS<double>& scales) override;
    const uint32_t* GetPallete() const override;
    int GetNumColorsPallete() const override;
    bool Lee_Extra_Texto(DString& calibration, DString& error) override;
    // the credit, as a text
    bool TieneCopyright(int& n, DString& text, TCopyrightData**, int& count) override;
    bool Coords_a_Geocode(const TPuntoCoord& point, double, TGeoCode& address, int) override;
    // Gives -1 for whatever address is asked, and leaves the list of results as it was.
    int Geocode_a_Coords(const TGeoCode&, VectorP<TGeoCode>&, int) override { return -1; }

    bool CreateBig(const TStringNomFitx& name, int imageWidth, int imageHeight, int& bits, int count,
                   const uint32_t* palette, double scale, const DString& calibration, bool& flag, int& second,
                   int& first, int& rowOrder, DString& error, TMonitorProc*) override;
    bool SaveNextLines(TDibIG& stripe, DString& error, TMonitorProc* monitor) override;
    bool CloseSaving(bool cancel, DString& error, TMonitorProc* monitor) override;

private:
    class Turn;
    void KeepPalette(const TDibIG& zone);

    TDatosDibPlugIn map_;
    TAdvancedDatosDibPlugIn wishes_;
    // Empty until it is filled, as is saving_, so an image may do without either record.
    std::optional<TInternetPlugInPriv> internet_;
    std::optional<TDatosSaveDibPlugIn> saving_;
    TStringNomFitx name_;
    DString savedCalibration_;
    bool open_ = false;

    // Mutable, so that const methods can lock it too.
    mutable std::mutex mutex_;
    std::condition_variable zoneEnded_;
    int runningZones_ = 0;
    std::vector<uint32_t> firstPalette_;
};
