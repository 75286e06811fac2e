// Heights, tracks, waypoints and the points of maps through plug-ins.
#include "geo/datums/DatumShift.h"
#include "mapindex/host/Channels.h"
#include "mapindex/host/TFormatMapaPlugIn.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "tracks/TVolGPS.h"

namespace {

char* new_char_len(int bytes) { return bytes < 0 ? nullptr : new (std::nothrow) char[size_t(bytes)]; }

TDataPointPlugIn RecordOf(const TPuntVol& point, const DatumShift& toWgs84) {
    constexpr float kZeroCelsius = 273.15f;
    TDataPointPlugIn record;
    point.Guarda_PlugIn(record);
    double longitude = record.longitude, latitude = record.latitude;
    if (toWgs84(longitude, latitude)) record.longitude = longitude, record.latitude = latitude;
    if (point.TieneHRMPulso()) record.heartRate = point.GetHRMPulso();
    if (point.TieneRPMCadencia()) record.cadence = point.GetRPMCadencia();
    if (point.TieneTemperatura())
        record.temperature = int(std::lround(point.GetTemperatura() - kZeroCelsius));
    return record;
}

// Through the newest of its three ways that the plug-in has.
bool ReadPoints(const TFormatMapaPlugIn& plugIn, decltype(EntryPoints::Read_Track2) asPoints,
                decltype(EntryPoints::Read_Track) asText, const TStringNomFitx& file, DString& text,
                DString& error, TDataLoaderPlugIn& loader) {
    TStringPlugInPriv answer;
    const bool read = CallPlugIn(error, "Exception in VarnoPlugIn_Read_Data", [&](TStringPlugIn* err) {
        if (plugIn.entry.Read_Data) return plugIn.entry.Read_Data(plugIn.InItsCodepage(file), &loader, err);
        return asPoints ? asPoints(file, &loader, err) : asText(file, &answer, err);
    });
    if (read) text = answer.text;
    return read;
}

}  // namespace

bool TListaMapasPlugIn::Lee_DEMf(const TStringNomFitx& file, DString& header, DString& projection,
                                 std::unique_ptr<char[]>& data, DString& error, bool loadData,
                                 TMonitorProc* monitor) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(Serving(PLUGIN_TYPE_Elevation, file));
    if (!plugIn) return Fail(error, kNoPlugInForExtension);
    if (!plugIn->entry.Lee_DEM) return Fail(error, "VarnoPlugIn_Lee_DEM not present");

    TStringPlugInPriv headerText, projectionText;
    TMonitorProcessPlugInPriv2 progress(monitor);
    TDemPlugIn request{&headerText, &projectionText, nullptr, new_char_len};
    const bool read = CallPlugIn(error, "Exception in VarnoPlugIn_Lee_DEM", [&](TStringPlugIn* err) {
        return plugIn->entry.Lee_DEM(file, &request, err, &progress, loadData);
    });
    std::unique_ptr<char[]> block(request.data);
    if (!read) return false;
    header = headerText.text, projection = projectionText.text;
    if (loadData) data = std::move(block);
    return true;
}

bool TListaMapasPlugIn::Lee_Track(const TStringNomFitx& file, DString& text, DString& error,
                                  TDataLoaderPlugIn& loader) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(Serving(PLUGIN_TYPE_Track, file));
    if (!plugIn) return Fail(error, kNoPlugInForExtension);
    const EntryPoints& entry = plugIn->entry;
    if (!entry.Read_Data && !entry.Read_Track2 && !entry.Read_Track)
        return Fail(error, "VarnoPlugIn_Read_Track not present");
    return ReadPoints(*plugIn, entry.Read_Track2, entry.Read_Track, file, text, error, loader);
}

bool TListaMapasPlugIn::Lee_Wpts(const TStringNomFitx& file, DString& text, DString& error,
                                 TDataLoaderPlugIn& loader) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(Serving(PLUGIN_TYPE_Waypoints, file));
    if (!plugIn) return Fail(error, kNoPlugInForExtension);
    const EntryPoints& entry = plugIn->entry;
    if (!entry.Read_Data && !entry.Read_Wpts2 && !entry.Read_Wpts)
        return Fail(error, "VarnoPlugIn_Read_Wpts not present");
    return ReadPoints(*plugIn, entry.Read_Wpts2, entry.Read_Wpts, file, text, error, loader);
}

bool TListaMapasPlugIn::Lee_Datos(const TStringNomFitx& file, DString& error,
                                  TDataLoaderPlugIn& loader) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(Serving(PLUGIN_TYPE_CalibratedMap, file));
    if (!plugIn) return Fail(error, kNoPlugInForExtension);
    if (!plugIn->entry.Read_Data) return Fail(error, "VarnoPlugIn_Read_Data not present");
    DString none;
    return ReadPoints(*plugIn, nullptr, nullptr, file, none, error, loader);
}

bool TListaMapasPlugIn::Guarda_Track(const TVolGPS& track, const TStringNomFitx& file, DString& error,
                                     TMonitorProc*) const {
    constexpr int kInternalDatum = -1, kWgs84 = 0;
    TDataHeaderPlugIn header;
    TDataLoaderPlugIn loader;
    if (!Save_Track_Open(file, header, loader, error)) return false;
    const DatumShift toWgs84(kInternalDatum, kWgs84);
    bool written = true;
    for (int i = 0; written && i < track.NumeroPuntos(); i++) {
        TDataPointPlugIn record = RecordOf(track.puntos[i], toWgs84);
        written = Save_Track_NewPoint(loader, record);
    }
    return (Save_Track_Close(loader) && written) || Fail(error, DString("Error writing the file ") << file);
}

bool TListaMapasPlugIn::Save_Track_Open(const TStringNomFitx& file, TDataHeaderPlugIn& header,
                                        TDataLoaderPlugIn& loader, DString& error) const {
    const int index = Serving(PLUGIN_TYPE_Track, file, true);
    const TFormatMapaPlugIn* plugIn = PlugIn(index);
    if (!plugIn)
        return Fail(error, EsFicheroTrack(file, false) ? "This PlugIn cannot save tracks."
                                                       : "There is No plugIn for this extension.");
    const EntryPoints& entry = plugIn->entry;
    if (!entry.Save_Track_Open || !entry.Save_Track_NewPoint || !entry.Save_Track_Close)
        return Fail(error, "VarnoPlugIn_Save_Track_XXX functions not present");
    loader.plugInIndex = index;
    return CallPlugIn(error, "Exception in VarnoPlugIn_Save_Track_Open", [&](TStringPlugIn* err) {
        return entry.Save_Track_Open(plugIn->InItsCodepage(file), &header, &loader, err);
    });
}

bool TListaMapasPlugIn::Save_Track_NewPoint(TDataLoaderPlugIn& loader, TDataPointPlugIn& point) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(loader.plugInIndex);
    DString ignored;
    return plugIn && CallPlugIn(ignored, "", [&](TStringPlugIn*) {
               return plugIn->entry.Save_Track_NewPoint(&loader, &point);
           });
}

bool TListaMapasPlugIn::Save_Track_Close(TDataLoaderPlugIn& loader) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(loader.plugInIndex);
    DString ignored;
    return plugIn &&
           CallPlugIn(ignored, "", [&](TStringPlugIn*) { return plugIn->entry.Save_Track_Close(&loader); });
}
