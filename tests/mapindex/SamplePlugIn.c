/* Offers what no shipped plug-in does: a login, waypoints, a device, a joystick, a fast vector map. */
#include <stddef.h>
#include <stdlib.h>
#include <string.h>

#include "plugins/Include_DLL_PlugInMapas.h"

/* Stores the text and hands the answer back, so that a failure fits into one expression: in "ok ||
   Say(err, text, false)" the message is set just when ok is false. */
static bool Say(TStringPlugIn* channel, const char* text, bool answer) {
    channel->FuncCallbackSetString(channel, text);
    return answer;
}

/* The variable is looked up at each call, so a test can have another version reported; text that
   is no number gives 0. */
int VarnoPlugIn_Version(void) { return getenv("SAMPLE_VERSION") ? atoi(getenv("SAMPLE_VERSION")) : PLUGIN_Version; }
bool VarnoPlugIn_Init(int* out) { return out != NULL; }
const char* VarnoPlugIn_GetTipoArchivos(void) { return "9|Huts|hut|10|Sample GPS|sample|11|Cells|cells|1|"; }

bool VarnoPlugIn_InitLogin2(TLoginPlugIn* login, TStringPlugIn* err) {
    return strcmp(login->password, "wrong") != 0 || Say(err, "Wrong password", false);
}

bool VarnoPlugIn_Read_Wpts2(const char* path, TDataLoaderPlugIn* loader, TStringPlugIn* err) {
    TDataPointPlugIn hut = {.size = sizeof hut, .longitude = 7.5, .latitude = 46.25, .altitude = 2100, .name = " Hut "};
    return loader->NewPoint(loader, NULL, &hut) || Say(err, path, false);
}

bool VarnoPlugIn_GPS_Open(const char* protocol, TGPSPlugIn* gps, TStringPlugIn* err) {
    return gps->portNumber == 1 || Say(err, protocol, false);
}

int VarnoPlugIn_GPS_GetRealTimeData(TGPSPlugIn* gps, TStringPlugIn* nmea, TDataLoaderPlugIn* loader, TStringPlugIn* err) {
    /* The answer is true if the other three pointers are set, and turns into 2 or 0; the text is
       written in both cases. */
    return Say(nmea, "$GPGGA", gps && loader && err) ? 2 : 0;
}

bool VarnoPlugIn_GetJoystickState(TJoystickPlugIn* state, TStringPlugIn* err) {
    state->buttons = 5;
    return err != NULL;
}

bool VarnoPlugIn_Open_F_Vector_Map(const char* path, TVectorMapFastPlugIn* map, TStringPlugIn* err) {
    map->extents = "012";
    return path && err;
}

bool VarnoPlugIn_ReadCell_F_Vector_Map(TVectorMapFastPlugIn* map, TReadVectorMapPlugIn* host, TStringPlugIn* err) {
    if (!map || !host->NewLine || !host->NewPoint) return Say(err, "Nobody listens", false);
    /* The size ends where pixelWidth starts, which declares a shorter struct without that field
       and those after it. */
    TLineAttributesPlugIn road = {
        .size = offsetof(TLineAttributesPlugIn, pixelWidth), .colour = -1, .fillColour = -1, .layerId = 5, .name = "Cell Lane"};
    TVectorPointPlugIn start = {.size = sizeof start, .x = -60, .y = 70}, end = {.size = sizeof end, .x = -59.9, .y = 70};
    /* The line has to exist before its points, because NewPoint takes the number that NewLine
       returns. */
    const int line = host->NewLine(host, &road);
    host->NewPoint(host, line, &start, false);
    host->NewPoint(host, line, &end, true);
    return true;
}

void VarnoPlugIn_Close_F_Vector_Map(TVectorMapFastPlugIn* map) { map->extents = NULL; }
