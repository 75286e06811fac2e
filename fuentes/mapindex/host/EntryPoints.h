#pragma once
#include "base/SharedLibrary.h"
#include "plugins/Include_DLL_PlugInMapas.h"

// What a loaded plug-in exports; null for what it doesn't. EntryPoints{library} looks them all up.
struct EntryPoints {
    struct Symbol {
        void* address;
        template <class Function>
        operator Function*() const {
            return reinterpret_cast<Function*>(address);
        }
    };
    Symbol Find(const char* name) const {
        return {GetProcAddressK(library, DString("VarnoPlugIn_") << name)};
    }

    void* library = nullptr;
    decltype(&VarnoPlugIn_Version) Version = Find("Version");
    decltype(&VarnoPlugIn_GetCodepage) GetCodepage = Find("GetCodepage");
    decltype(&VarnoPlugIn_VersionStr) VersionStr = Find("VersionStr");
    decltype(&VarnoPlugIn_VersionPriv) VersionPriv = Find("VersionPriv");
    decltype(&VarnoPlugIn_SetTempFolder) SetTempFolder = Find("SetTempFolder");
    decltype(&VarnoPlugIn_Init) Init = Find("Init");
    decltype(&VarnoPlugIn_Close) Close = Find("Close");
    decltype(&VarnoPlugIn_InitLogin) InitLogin = Find("InitLogin");
    decltype(&VarnoPlugIn_InitLogin2) InitLogin2 = Find("InitLogin2");
    decltype(&VarnoPlugIn_GetTipoArchivos) GetTipoArchivos = Find("GetTipoArchivos");
    decltype(&VarnoPlugIn_Set_CallbackMainVarno) Set_CallbackMainVarno = Find("Set_CallbackMainVarno");
    decltype(&VarnoPlugIn_Abre_Raster) Abre_Raster = Find("Abre_Raster");
    decltype(&VarnoPlugIn_Abre_Zona) Abre_Zona = Find("Abre_Zona");
    decltype(&VarnoPlugIn_Cierra_Raster) Cierra_Raster = Find("Cierra_Raster");
    decltype(&VarnoPlugIn_GetLocalizacion) GetLocalizacion = Find("GetLocalizacion");
    decltype(&VarnoPlugIn_Lee_Calibracion) Lee_Calibracion = Find("Lee_Calibracion");
    decltype(&VarnoPlugIn_Save_Raster_Create) Save_Raster_Create = Find("Save_Raster_Create");
    decltype(&VarnoPlugIn_Save_Raster_AddLines) Save_Raster_AddLines = Find("Save_Raster_AddLines");
    decltype(&VarnoPlugIn_Save_Raster_Close) Save_Raster_Close = Find("Save_Raster_Close");
    decltype(&VarnoPlugIn_Lee_DEM) Lee_DEM = Find("Lee_DEM");
    decltype(&VarnoPlugIn_Read_Data) Read_Data = Find("Read_Data");
    decltype(&VarnoPlugIn_Read_Track) Read_Track = Find("Read_Track");
    decltype(&VarnoPlugIn_Read_Track2) Read_Track2 = Find("Read_Track2");
    decltype(&VarnoPlugIn_Read_Wpts) Read_Wpts = Find("Read_Wpts");
    decltype(&VarnoPlugIn_Read_Wpts2) Read_Wpts2 = Find("Read_Wpts2");
    decltype(&VarnoPlugIn_Save_Track_Open) Save_Track_Open = Find("Save_Track_Open");
    decltype(&VarnoPlugIn_Save_Track_NewPoint) Save_Track_NewPoint = Find("Save_Track_NewPoint");
    decltype(&VarnoPlugIn_Save_Track_Close) Save_Track_Close = Find("Save_Track_Close");
    decltype(&VarnoPlugIn_Open_Vector_Map) Open_Vector_Map = Find("Open_Vector_Map");
    decltype(&VarnoPlugIn_Read_Vector_Map3) Read_Vector_Map3 = Find("Read_Vector_Map3");
    decltype(&VarnoPlugIn_Add_Layer) Add_Layer = Find("Add_Layer");
    decltype(&VarnoPlugIn_Add_Poliline_Vector_Map) Add_Poliline_Vector_Map = Find("Add_Poliline_Vector_Map");
    decltype(&VarnoPlugIn_Delete_Poliline_Vector_Map) Delete_Poliline_Vector_Map =
        Find("Delete_Poliline_Vector_Map");
    decltype(&VarnoPlugIn_Close_Vector_Map) Close_Vector_Map = Find("Close_Vector_Map");
    decltype(&VarnoPlugIn_Open_F_Vector_Map) Open_F_Vector_Map = Find("Open_F_Vector_Map");
    decltype(&VarnoPlugIn_ReadCell_F_Vector_Map) ReadCell_F_Vector_Map = Find("ReadCell_F_Vector_Map");
    decltype(&VarnoPlugIn_Close_F_Vector_Map) Close_F_Vector_Map = Find("Close_F_Vector_Map");
    decltype(&VarnoPlugIn_Download_Map) Download_Map = Find("Download_Map");
    decltype(&VarnoPlugIn_GetJoystickState) GetJoystickState = Find("GetJoystickState");
    decltype(&VarnoPlugIn_GPS_GetProtocolData) GPS_GetProtocolData = Find("GPS_GetProtocolData");
    decltype(&VarnoPlugIn_GPS_Open) GPS_Open = Find("GPS_Open");
    decltype(&VarnoPlugIn_GPS_Close) GPS_Close = Find("GPS_Close");
    decltype(&VarnoPlugIn_GPS_GetVersion) GPS_GetVersion = Find("GPS_GetVersion");
    decltype(&VarnoPlugIn_GPS_GetTrackList) GPS_GetTrackList = Find("GPS_GetTrackList");
    decltype(&VarnoPlugIn_GPS_Download_Data) GPS_Download_Data = Find("GPS_Download_Data");
    decltype(&VarnoPlugIn_GPS_Save_Data_Open) GPS_Save_Data_Open = Find("GPS_Save_Data_Open");
    decltype(&VarnoPlugIn_GPS_Save_Data_NewPoint) GPS_Save_Data_NewPoint = Find("GPS_Save_Data_NewPoint");
    decltype(&VarnoPlugIn_GPS_Save_Data_Close) GPS_Save_Data_Close = Find("GPS_Save_Data_Close");
    decltype(&VarnoPlugIn_GPS_Delete_Data) GPS_Delete_Data = Find("GPS_Delete_Data");
    decltype(&VarnoPlugIn_GPS_GetRealTimeData) GPS_GetRealTimeData = Find("GPS_GetRealTimeData");
};
