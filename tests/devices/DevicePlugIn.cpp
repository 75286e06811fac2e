// A plug-in that offers a device protocol. Its logger tells its version in a line, and is told names.
#include <cstring>

#include "plugins/Include_DLL_PlugInMapas.h"

int VarnoPlugIn_Version() { return PLUGIN_Version; }
bool VarnoPlugIn_Init(int*) { return true; }
// The second field is the name that the program lists, and the third is what Open gets as its
// protocol.
const char* VarnoPlugIn_GetTipoArchivos() { return "10|Sample logger|logger|"; }

void VarnoPlugIn_GPS_GetProtocolData(const char*, TProtocolDataPlugIn* data) {
    // These flags decide which jobs the program offers for this protocol.
    data->usesSerialPort = data->tellsVersion = data->downloadsTracks = data->downloadsRoutes = true;
    data->sendsWaypoints = data->deletesTracks = true;
    data->baudRates = "4800,9600", data->defaultBaudRate = 9600, data->endOfMessage = '\n';
}

bool VarnoPlugIn_GPS_Open(const char* protocol, TGPSPlugIn*, TStringPlugIn*) {
    return !std::strcmp(protocol, "logger");
}

bool VarnoPlugIn_GPS_GetVersion(TGPSPlugIn* gps, TStringPlugIn* version, TStringPlugIn*) {
    // It starts empty so that the first search in it is valid. The loop waits for the whole line
    // with its end, so a version cut short isn't accepted, and it gives up when Receive brings
    // nothing.
    char line[200] = "";
    while (!std::strstr(line, "version=Logger 2\n"))
        if (gps->Receive(gps, 2000, line, sizeof line) <= 0) return false;
    // Text in front of "version=" is left out.
    version->FuncCallbackSetString(version, std::strstr(line, "version="));
    return true;
}

bool VarnoPlugIn_GPS_GetTrackList(TGPSPlugIn*, TDataLoaderPlugIn* host, TMonitorProcessPlugIn2*,
                                  TStringPlugIn*) {
    // One track gives its time as a number and the other as text, to try both ways. If the host
    // refuses the first, the second isn't offered.
    TDataHeaderPlugIn first{.trackNumber = 4}, second{.trackNumber = 7, .duration = 3600};
    TDataPointPlugIn byNumber{.time = 1685620800}, byText{.timeText = "2023/06/02;09:30:00"};
    return host->NewPoint(host, &first, &byNumber) && host->NewPoint(host, &second, &byText);
}

bool VarnoPlugIn_GPS_Download_Data(TGPSPlugIn*, int number, TDataLoaderPlugIn* host, TMonitorProcessPlugIn2*,
                                   TStringPlugIn*) {
    // One IGC flight, cut in awkward places: the first B record breaks off after N002 and goes on
    // in the next piece, and the second gets its line end only from the last. The host has to join
    // the pieces before it parses them.
    const char* const kPieces[] = {"AXXX1\r\nHFDTE020623\r\nB0930004100000N002", "00000EA0100001000\r\n",
                                   "B0930104100100N00200000EA0100001000", "\r\n"};
    for (int i = 0; i < 4; i++) {
        TDataHeaderPlugIn header{.name = i < 2 ? "A" : "B"};
        TDataPointPlugIn point{.longitude = 2, .latitude = 41. + i, .name = "P"};
        // Only track 7 comes as IGC text. Other downloads use the coordinates, with latitudes from
        // 41 to 44.
        if (host->dataKind == PLUGIN_DATA_Tracks && number == 7) point.igcText = kPieces[i];
        host->NewPoint(host, &header, &point);
    }
    return true;
}

bool VarnoPlugIn_GPS_Save_Data_Open(TGPSPlugIn*, const char*, TDataLoaderPlugIn*, TStringPlugIn*) {
    return true;
}

bool VarnoPlugIn_GPS_Save_Data_NewPoint(TGPSPlugIn* gps, TDataLoaderPlugIn*, TDataHeaderPlugIn*,
                                        TDataPointPlugIn* point, TStringPlugIn*) {
    // Only the name goes out, with no separator or line end.
    return gps->Transmit(gps, point->name, int(std::strlen(point->name)));
}
