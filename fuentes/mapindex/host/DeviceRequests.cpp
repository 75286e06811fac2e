// Devices, the joystick and downloads through plug-ins.
#include "mapindex/host/Channels.h"
#include "mapindex/host/TFormatMapaPlugIn.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "settings/TConfig.h"

namespace {

// For entry points whose last argument takes the reason.
template <class Entry, class... Arguments>
bool Ask(Entry entry, DString& error, Arguments... arguments) {
    return entry && CallPlugIn(error, "Exception in a device plug-in",
                               [&](TStringPlugIn* err) { return entry(arguments..., err); });
}

}  // namespace

bool TFormatMapaPlugIn::VarnoPlugIn_GPS_Open(const char* protocol, TGPSPlugIn& gps, DString& error) const {
    return Ask(entry.GPS_Open, error, protocol, &gps);
}

void TFormatMapaPlugIn::VarnoPlugIn_GPS_Close(TGPSPlugIn& gps) const {
    if (entry.GPS_Close) entry.GPS_Close(&gps);
}

bool TFormatMapaPlugIn::VarnoPlugIn_GPS_GetVersion(TGPSPlugIn& gps, DString& text, DString& error) const {
    TStringPlugInPriv answer;
    if (!Ask(entry.GPS_GetVersion, error, &gps, &answer)) return false;
    text = answer.text;
    return true;
}

bool TFormatMapaPlugIn::VarnoPlugIn_GPS_GetTrackList(TGPSPlugIn& gps, TDataLoaderPlugIn& loader,
                                                     TMonitorProc* monitor, DString& error) const {
    TMonitorProcessPlugInPriv2 progress(monitor);
    return Ask(entry.GPS_GetTrackList, error, &gps, &loader, &progress);
}

bool TFormatMapaPlugIn::VarnoPlugIn_GPS_Download_Data(TGPSPlugIn& gps, int what, TDataLoaderPlugIn& loader,
                                                      TMonitorProc* monitor, DString& error) const {
    if (!entry.GPS_Download_Data)
        return Fail(error, "VarnoPlugIn_GPS_Download_Data function not found in the DLL plugin");
    TMonitorProcessPlugInPriv2 progress(monitor);
    return Ask(entry.GPS_Download_Data, error, &gps, what, &loader, &progress);
}

bool TFormatMapaPlugIn::VarnoPlugIn_GPS_Save_Data_Open(TGPSPlugIn& gps, const char* name,
                                                       TDataLoaderPlugIn& loader, DString& error) const {
    return Ask(entry.GPS_Save_Data_Open, error, &gps, name, &loader);
}

bool TFormatMapaPlugIn::VarnoPlugIn_GPS_Save_Data_NewPoint(TGPSPlugIn& gps, TDataLoaderPlugIn& loader,
                                                           TDataHeaderPlugIn& header, TDataPointPlugIn& point,
                                                           DString& error) const {
    return Ask(entry.GPS_Save_Data_NewPoint, error, &gps, &loader, &header, &point);
}

bool TFormatMapaPlugIn::VarnoPlugIn_GPS_Save_Data_Close(TGPSPlugIn& gps, TDataLoaderPlugIn& loader,
                                                        DString&) const {
    return entry.GPS_Save_Data_Close && entry.GPS_Save_Data_Close(&gps, &loader);
}

bool TFormatMapaPlugIn::VarnoPlugIn_GPS_Delete_Data(TGPSPlugIn& gps, int what, TDataLoaderPlugIn& loader,
                                                    DString& error) const {
    return Ask(entry.GPS_Delete_Data, error, &gps, what, &loader);
}

int TFormatMapaPlugIn::VarnoPlugIn_GPS_GetRealTimeData(TGPSPlugIn& gps, DString& nmea,
                                                       TDataLoaderPlugIn& loader, DString& error) const {
    if (!entry.GPS_GetRealTimeData) return 0;
    TStringPlugInPriv sentences, reason;
    const int answer = entry.GPS_GetRealTimeData(&gps, &sentences, &loader, &reason);
    nmea = sentences.text;
    if (!answer) error = reason.text;
    return answer;
}

bool TListaMapasPlugIn::GetJoystickState(TJoystickPlugIn& state, DString& error) {
    if (joystick_ < 0 && state.maySearch == 1)
        for (int i = 0; const TFormatMapaPlugIn* plugIn = PlugIn(i); i++)
            if (plugIn->entry.GetJoystickState) joystick_ = i;
    const TFormatMapaPlugIn* plugIn = PlugIn(joystick_);
    if (!plugIn) return Fail(error, "No Joystick PlugIn found");
    error = "";
    return Ask(plugIn->entry.GetJoystickState, error, &state);
}

bool TListaMapasPlugIn::Descarga_Mapa_PlugIn(const char* fileName, const char* dataSet,
                                             TGeoRectPlugInData& area, const char* folder, DString& result,
                                             TMonitorProc* monitor, DString& error,
                                             DString& secondResult) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(BuscaPlugInNombre(fileName));
    if (!plugIn) return Fail(error, kNoPlugInForThis);
    if (!plugIn->entry.Download_Map) return Fail(error, "This plugIn does not have a download function");
    area.downloadNumber = int(Config->Mapa.Num_Map_Download);
    TStringPlugInPriv first, second;
    TMonitorProcessPlugInPriv2 progress(monitor);
    if (!CallPlugIn(error, "Exception in VarnoPlugIn_Download_Map", [&](TStringPlugIn* err) {
            return plugIn->entry.Download_Map(dataSet, &area, folder, &first, err, &progress, &second);
        }))
        return false;
    result = first.text, secondResult = second.text;
    return true;
}
