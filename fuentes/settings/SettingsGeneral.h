#pragma once
#include "settings/DataFolders.h"
#include "settings/SettingKinds.h"
#include "settings/TConfigPuertos.h"
#include "settings/TConfigRecentFiles.h"

// Settings of the program in general, files, folders, ports, units and the like.
//
// One struct a section of the file, one member a key; see TConfig.h. What isn't bound to the file (false)
// begins with its default at every start.
namespace catalogue {

// Language, accounts, what happens at start.
struct General {
    TConfiguracion& c;

    TintConfig num_idioma{true, "General", "num_idioma", c};
    TintConfig voice{true, "General", "voice", c, 1};
    TintConfig idc_driver{true, "General", "idc_driver", c, -1};
    TintConfig ExecCommand_at_Start{true, "General", "ExecCommand_at_Start", c, -1};
    TintConfig Advanced_Level{true, "General", "Advanced_Level", c, 1};
    TintConfig UseProfiles{true, "General", "UseProfiles", c, 1};
    TintConfig Level_New_Version{true, "General", "Level_New_Version", c, 2};
    TintConfig MAC_AskFolderCreationInDocuments2{true, "General", "MAC_AskFolderCreationInDocuments2", c, 1};
    TintConfig BatteryType{true, "General", "BatteryType", c};
    TboolConfig SaveRecents{true, "General", "SaveRecents", c, true};
    TboolConfig IsANTPlus{true, "General", "IsANTPlus", c};
    TboolConfig MyDruvelRemember{true, "General", "MyDruvelRemember", c};
    TboolConfig FacebookConnect{true, "General", "FacebookConnect", c};
    TboolConfig Search_New_Version_{true, "General", "Search_New_Version_", c, true};
    TboolConfig Preview_in_FileOpen{true, "General", "Preview_in_FileOpen", c, true};
    TboolConfig Use_Context_Menus{true, "General", "Use_Context_Menus", c, true};
    TboolConfig Start_Perdo_Ulsen_When_Druvel_Plugged_PC{true, "General",
                                                         "Start_Perdo_Ulsen_When_Druvel_Plugged_PC", c};
    TboolConfig Save_Backup_Previous_Druvel_Version{true, "General", "Save_Backup_Previous_Druvel_Version",
                                                    c};
    TboolConfig View2DOpenGL{true, "General", "View2DOpenGL", c, true};
    TboolConfig View2DUseTNTTF{true, "General", "View2DUseTNTTF", c, true};
    TboolConfig Use_Internet_At_Start{true, "General", "Use_Internet_At_Start", c, true};
    TboolConfig Scan_Trks_Wpts_Rtes{true, "General", "Scan_Trks_Wpts_Rtes", c, true};
    TboolConfig HardwareOSupdate{true, "General", "HardwareOSupdate", c};
    TstringConfig ActivatedLanguages{true, "General", "ActivatedLanguages", c, "111111111111111111111"};
    TstringConfig Edition{true, "General", "Edition", c, "Perdo"};
    TstringConfig opengl_dll{true, "General", "opengl_dll", c};
    TstringConfig DropBoxUser{true, "General", "DropBoxUser", c};
    TstringConfig MyDruvelUser{true, "General", "MyDruvelUser", c};
    TstringConfig LastVarnoScript_Debug{true, "General", "LastVarnoScript_Debug", c};
    TCryptStringConfig DropBoxPass{true, "General", "DropBoxPass", c};
    TCryptStringConfig DropBoxToken{true, "General", "DropBoxToken", c, "", true};
    TCryptStringConfig DropBoxSecretToken{true, "General", "DropBoxSecretToken", c};
    TCryptStringConfig MyDruvelPass{true, "General", "MyDruvelPass", c};
    TCryptStringConfig MyDruvelToken{true, "General", "MyDruvelToken", c, "", true};
    TCryptStringConfig MyDruvelSecretToken{true, "General", "MyDruvelSecretToken", c};
    TTempsConfig Last_Search_New_Version{true, "General", "Last_Search_New_Version", c,
                                         TTemps(2000, 1, 1, 0, 0, 0)};
};

// Names used last.
struct Files : TConfigRecentFiles {
    explicit Files(TConfiguracion& c) : TConfigRecentFiles(true, "Recent", c), c(c) {}
    TConfiguracion& c;

    TintConfig Importing_Default_Type{true, "Files", "Importing_Default_Type", c, -1};
    TintConfig Unifying_Default_Raster_Type{true, "Files", "Unifying_Default_Raster_Type", c, -1};
    TboolConfig Guardar_Bloqueando_Usuario{true, "Files", "Guardar_Bloqueando_Usuario", c};
    TConfigRecent Recent_Cities{true, "Recent_Cities", c};
    TConfigRecent Recent_Datums{true, "Recent_Datums", c, "WGS 84"};
    TConfigRecent Recent_Symbols{true, "Recent_Symbols", c};
    TConfigRecent Recent_Url_Maps{true, "Recent_Url_Maps", c};
    TConfigRecent Recent_Maps{true, "Recent_Maps", c, "", 'M'};
    TConfigRecent Recent_Tracks{true, "Recent_Tracks", c, "", 'T'};
    TConfigRecent Recent_Wpts{true, "Recent_Wpts", c, "", 'W'};
    TConfigRecent Recent_Rtes{true, "Recent_Rtes", c, "", 'R'};
    TConfigRecent Recent_Dems{true, "Recent_Dems", c, "", 'D'};
    TConfigRecent Recent_Fotos{true, "Recent_Fotos", c, "", 'F'};
    TConfigRecent Recent_Profiles{true, "Recent_Profiles", c, "", 'P'};
    TConfigRecent Favorites_Files{true, "Favorites_Files", c};
};

// Data folders; "." stands for the default one. Names may begin with a macro (PathMacros.h).
struct Directorios {
    TConfiguracion& c;

    TintConfig num_temp{true, "Directorios", "num_temp", c, 1};
    TintConfig selec_dir_multifolder{true, "Directorios", "selec_dir_multifolder", c};
    TintConfig MaxCacheWebMaps{true, "Directorios", "MaxCacheWebMaps", c, 100};
    TboolConfig Hide_Recorded_Tracks{true, "Directorios", "Hide_Recorded_Tracks", c};
    TboolConfig Show_Current_Track_In_Track_List{true, "Directorios", "Show_Current_Track_In_Track_List", c};
    TboolConfig HasToDownloadDemoData{true, "Directorios", "HasToDownloadDemoData", c};
    TboolConfig never_show_other_folders{true, "Directorios", "never_show_other_folders", c};
    TboolConfig use_cache_webmaps{true, "Directorios", "use_cache_webmaps", c, true};
    TstringConfig Recorded_Tracks4{true, "Directorios", "Recorded_Tracks4", c, "."};
    TstringConfig dir_vuelos_movingmap_backup{true, "Directorios", "dir_vuelos_movingmap_backup", c, "."};
    TstringConfig Druvel{true, "Directorios", "Druvel", c};
    TstringConfig Temporal{true, "Directorios", "Temporal", c, "."};
    TstringConfig Backup_Tracks{true, "Directorios", "Backup_Tracks", c, "."};
    TstringConfig Sky3D{true, "Directorios", "Sky3D", c, "."};
    TstringConfig Mapas_Import{true, "Directorios", "Mapas_Import", c, "."};
    TstringConfig Mapas{true, "Directorios", "Mapas", c, "."};
    TstringConfig dir_maps_inst1{true, "Directorios", "dir_maps_inst1", c};
    TstringConfig dir_maps_inst2{true, "Directorios", "dir_maps_inst2", c};
    TstringConfig Path_TOP50_maps{true, "Directorios", "Path_TOP50_maps", c};
    TstringConfig dir_icons_movingmap_3{true, "Directorios", "dir_icons_movingmap_3", c, "movingmap.zip"};
    TstringConfig IconosBalizas_Tot_2{true, "Directorios", "IconosBalizas_Tot_2", c, "."};
    TstringConfig IconosBalizas_Combo_2{true, "Directorios", "IconosBalizas_Combo_2", c, "varnogps.zip"};
    TstringConfig CouseTrackIcons_3{true, "Directorios", "CouseTrackIcons_3", c, "varnogps.zip"};
    TstringConfig dir_downloads{true, "Directorios", "dir_downloads", c, "."};
    TstringConfig POIs{true, "Directorios", "POIs", c};
    TstringConfig SpeedCams{true, "Directorios", "SpeedCams", c, "."};
    TstringConfig Dir_Mapas_Marcos{true, "Directorios", "Dir_Mapas_Marcos", c};
    TstringConfig VersionUpdate{true, "Directorios", "VersionUpdate", c};
    TstringConfig dir_fonts_extended{true, "Directorios", "dir_fonts_extended", c,
                                     "$(VarnoGPSMyDocs)\\AppData"};
    TstringConfig Carpetas_Visibles{true, "Directorios", "Carpetas_Visibles", c};
    TstringConfig CacheWebMaps{true, "Directorios", "CacheWebMaps", c, "."};
    TConfigDirs Maps2{c, "Maps2", ""};
    TConfigDirs Vuelos{c, "Vuelos", "."};
    TConfigDirs Balizas{c, "Balizas", "."};
    TConfigDirs Rutas{c, "Rutas", "."};
    TConfigDirs Perfiles{c, "Perfiles", "."};
    TConfigDirs Fotos{c, "Fotos", "."};
};

// Ports and devices.
struct Com : TConfigPuertos {
    explicit Com(TConfiguracion& c) : TConfigPuertos(c), c(c) {}
    TConfiguracion& c;

    TintConfig Modo_Precision_GPS{true, "Com", "Modo_Precision_GPS", c};
    TintConfig StartGPS_After_Stop{true, "Com", "StartGPS_After_Stop", c, 300};
    TintConfig StopGPS_After_Start{true, "Com", "StopGPS_After_Start", c, 30};
    TintConfig Comm_Timeout_Chars2{true, "Com", "Comm_Timeout_Chars2", c, 100};
    TintConfig Comm_Timeout_Garmin{true, "Com", "Comm_Timeout_Garmin", c, 500};
    TintConfig Comm_NNEA_Timeout{true, "Com", "Comm_NNEA_Timeout", c, 2000};
    TintConfig Comm_TimeWait_Galileo{true, "Com", "Comm_TimeWait_Galileo", c, 800};
    TintConfig Last_Autodetect_Protocol{true, "Com", "Last_Autodetect_Protocol", c};
    TintConfig Id_bluetooth_class{true, "Com", "Id_bluetooth_class", c};
    TintConfig Id_bluetooth_port{true, "Com", "Id_bluetooth_port", c};
    TboolConfig ActivateMovingMap_at_Start{true, "Com", "ActivateMovingMap_at_Start", c};
    TboolConfig Usa_Altura_Elipsoidal{true, "Com", "Usa_Altura_Elipsoidal", c, true};
    TboolConfig Comm_Fast_Garmin{true, "Com", "Comm_Fast_Garmin", c, true};
    TboolConfig Fix_Competino_Bug_114{true, "Com", "Fix_Competino_Bug_114", c, true};
    TboolConfig Comm_Register_All{true, "Com", "Comm_Register_All", c};
    TboolConfig Shutdown_GPS_at_end{true, "Com", "Shutdown_GPS_at_end", c};
    TboolConfig Separate_Downloaded_Tracks{true, "Com", "Separate_Downloaded_Tracks", c, true};
    TboolConfig Trim_Downloaded_Tracks{true, "Com", "Trim_Downloaded_Tracks", c, true};
    TboolConfig Ask_Confirm_TrackLog_SyncDevices{true, "Com", "Ask_Confirm_TrackLog_SyncDevices", c, true};
    TboolConfig Conn_iPhone_Bonjour{true, "Com", "Conn_iPhone_Bonjour", c};
    TboolConfig Conn_ActiveSyncAtStart{true, "Com", "Conn_ActiveSyncAtStart", c};
    TfloatConfig Comm_GPS_time_difference{true, "Com", "Comm_GPS_time_difference", c, 13};
    TstringConfig DescripcionPuerto{true, "Com", "DescripcionPuerto", c};
    TstringConfig Id_bluetooth{true, "Com", "Id_bluetooth", c};
    TstringConfig Id_bluetooth_uuid{true, "Com", "Id_bluetooth_uuid", c};
    TstringConfig TrackLog_SyncDevices{true, "Com", "TrackLog_SyncDevices", c};
    TstringConfig Conn_iPhone_IP{true, "Com", "Conn_iPhone_IP", c};
    TCryptStringConfig Conn_iPhone_Password{true, "Com", "Conn_iPhone_Password", c, "", true};
};

// Proxy and connection.
struct Internet {
    TConfiguracion& c;

    TintConfig Proxy_Port{true, "Internet", "Proxy_Port", c};
    TintConfig Connection{true, "Internet", "Connection", c};
    TintConfig Activate_Broadcast{true, "Internet", "Activate Broadcast", c};
    TboolConfig Ask_for_Broadcast_News{true, "Internet", "Ask_for_Broadcast_News", c};
    TboolConfig Save_Downloads_Permanent{true, "Internet", "Save_Downloads_Permanent", c};
    TboolConfig Local_Emulation{true, "Internet", "Local_Emulation", c};
    TstringConfig Proxy_Name{true, "Internet", "Proxy_Name", c};
    TstringConfig Proxy_User{true, "Internet", "Proxy_User", c};
    TCryptStringConfig Proxy_Password{true, "Internet", "Proxy_Password", c, "", true};
};

// This machine and its user.
struct Registro {
    TConfiguracion& c;

    TintConfig MachineIDType{true, "Registro", "MachineIDType", c};
    TboolConfig Show_Disclaimer{true, "Registro", "Show_Disclaimer", c, true};
};

// Log book database.
struct Database {
    TConfiguracion& c;

    TintConfig DataBase_Mode2{true, "Database", "DataBase_Mode2", c, -1};
};

// The command of each function key, -1: none.
struct FKeys {
    TConfiguracion& c;

    TintConfig F1{true, "FKeys", "F1", c, -1};
    TintConfig F2{true, "FKeys", "F2", c, -1};
    TintConfig F3{true, "FKeys", "F3", c, 201};
    TintConfig F4{true, "FKeys", "F4", c, 202};
    TintConfig F5{true, "FKeys", "F5", c, 203};
    TintConfig F6{true, "FKeys", "F6", c, 204};
    TintConfig F7{true, "FKeys", "F7", c, 101};
    TintConfig F8{true, "FKeys", "F8", c, 102};
    TintConfig F9{true, "FKeys", "F9", c, 205};
    TintConfig F10{true, "FKeys", "F10", c, 206};
    TintConfig F11{true, "FKeys", "F11", c, 207};
    TintConfig F12{true, "FKeys", "F12", c, 208};
};

// Layer tables of vector plug-ins.
struct Config {
    TConfiguracion& c;

    TstringConfig OSM_Config{true, "Config", "OSM_Config", c, "LayersOSMPlugin.xml"};
    TstringConfig MP_Config{true, "Config", "MP_Config", c, "LayersGarminPlugin.xml"};
};

// What is opened at start.
struct AutoOpen {
    TConfiguracion& c;

    TstringConfig Tracks{true, "AutoOpen", "Tracks", c};
    TstringConfig Marcas{true, "AutoOpen", "Marcas", c};
    TstringConfig Mapas{true, "AutoOpen", "Mapas", c};
    TstringConfig AutoOpen_Web{true, "AutoOpen", "AutoOpen_Web", c};
};

// What new tracks take over.
struct _Default {
    TConfiguracion& c;

    TstringConfig Defecto_Nombre_Despegue{true, "_Default", "Defecto_Nombre_Despegue", c};
    TstringConfig Defecto_Nombre_Piloto{true, "_Default", "Defecto_Nombre_Piloto", c};
    TstringConfig Defecto_Glider_Type{true, "_Default", "Defecto_Glider_Type", c};
    TstringConfig Default_glider_id{true, "_Default", "Default_glider_id", c};
    TstringConfig Default_competition_id{true, "_Default", "Default_competition_id", c};
    TstringConfig Default_competition_class{true, "_Default", "Default_competition_class", c};
    TTempsConfig Default_Birth_Date{true, "_Default", "Default_Birth_Date", c, TTemps(1971, 1, 1, 0, 0, 0)};
};

// Units that the user reads (TEnumUnidades), -1: the built-in one.
struct Units {
    TConfiguracion& c;

    TintConfig Unidad_Distancia{true, "Units", "Unidad_Distancia", c, -1};
    TintConfig Unidad_Anillo{true, "Units", "Unidad_Anillo", c, -1};
    TintConfig Unidad_Velocidad{true, "Units", "Unidad_Velocidad", c, -1};
    TintConfig Unidad_Alturas{true, "Units", "Unidad_Alturas", c, -1};
    TintConfig Unidad_Profundidad{true, "Units", "Unidad_Profundidad", c, -1};
    TintConfig Unidad_Vario{true, "Units", "Unidad_Vario", c, -1};
    TintConfig Unidad_Temperatura{true, "Units", "Unidad_Temperatura", c, -1};
    TintConfig Unidad_Aceleracion{true, "Units", "Unidad_Aceleracion", c, -1};
    TintConfig Unidad_Escala_Mapa{true, "Units", "Unidad_Escala_Mapa", c, -1};
    TintConfig Unidad_Area{true, "Units", "Unidad_Area", c, -1};
    TintConfig Unidad_Energia{true, "Units", "Unidad_Energia", c, -1};
    TboolConfig Usar_Unidades_Marinas{true, "Units", "Usar_Unidades_Marinas", c, true};
};

struct Logbook {
    TConfiguracion& c;

    TintConfig Logbook_Order_Field{true, "Logbook", "Logbook_Order_Field", c, 110};
    TintConfig Logbook_Order_Direction{true, "Logbook", "Logbook_Order_Direction", c, 1};
    TstringConfig Logbook_Movingmap_Name{true, "Logbook", "Logbook_Movingmap_Name", c, "LogbookFleet.mdb"};
    TstringConfig Logbook_Name{true, "Logbook", "Logbook_Name", c};
};

struct Race {
    TConfiguracion& c;

    TintConfig Race_Pais_Waypoints{true, "Race", "Race_Pais_Waypoints", c};
    TstringConfig Race_System_Coords{true, "Race", "Race_System_Coords", c, "UTM"};
    TstringConfig Race_Region_Waypoints{true, "Race", "Race_Region_Waypoints", c, "Kandahar"};
    TstringConfig Race_Default_File{true, "Race", "Race_Default_File", c};
    TstringConfig Path_RACE_program{true, "Race", "Path_RACE_program", c};
};

// Radii around competition points, metres.
struct RadiosVarno {
    TConfiguracion& c;

    TintConfig Despegue{true, "RadiosVarno", "Despegue", c, 300};
    TintConfig BalizaInterior{true, "RadiosVarno", "BalizaInterior", c, 20};
    TintConfig BalizaCircular{true, "RadiosVarno", "BalizaCircular", c, 200};
    TintConfig BalizaExterior{true, "RadiosVarno", "BalizaExterior", c, 1000};
    TintConfig GolInterior{true, "RadiosVarno", "GolInterior", c};
    TintConfig GolExterior{true, "RadiosVarno", "GolExterior", c, 300};
};

// 3D icons.
struct Iconos {
    TConfiguracion& c;

    TstringConfig Nom_Icono_Simulador_3D{true, "Iconos", "Nom_Icono_Simulador_3D", c, "helicoptero.3di"};
    TstringConfig Nom_Icono_Waypoint_3D{true, "Iconos", "Nom_Icono_Waypoint_3D", c, "waypoint.3di"};
};

// Recording of videos.
struct Video {
    TConfiguracion& c;

    TintConfig Capturadora_Video{true, "Video", "Capturadora_Video", c};
    TintConfig Capturadora_Audio{true, "Video", "Capturadora_Audio", c};
    TintConfig Canal_capturadora_Audio{true, "Video", "Canal_capturadora_Audio", c, -1};
    TintConfig Codec_video{true, "Video", "Codec_video", c};
    TintConfig Codec_audio{true, "Video", "Codec_audio", c};
    TintConfig Frame_rate{true, "Video", "Frame_rate", c, 15};
    TboolConfig reproductor_defecto{true, "Video", "reproductor_defecto", c};
    TfloatConfig Calidad_video{true, "Video", "Calidad_video", c, 1};
    TstringConfig Modo_compresion{true, "Video", "Modo_compresion", c, "onthefly"};
    TstringConfig Tipo_compresion{true, "Video", "Tipo_compresion", c, "AudioVideo"};
};

// Photos.
struct Fotos {
    TConfiguracion& c;

    TintConfig Thumbnail{true, "Fotos", "Thumbnail", c};
    TintConfig Segundos_Visualizar_Foto{true, "Fotos", "Segundos_Visualizar_Foto", c, 5};
    TboolConfig Pinta_thumbnail{true, "Fotos", "Pinta_thumbnail", c, true};
    TboolConfig Pinta_Nom_Fotos{true, "Fotos", "Pinta_Nom_Fotos", c};
    TboolConfig Abre_Subdirectorios_Fotos{true, "Fotos", "Abre_Subdirectorios_Fotos", c};
    TboolConfig Visualizar_Fotos_tiempo{true, "Fotos", "Visualizar_Fotos_tiempo", c};
    TboolConfig Pausar_Animacion_Fotos{true, "Fotos", "Pausar_Animacion_Fotos", c};
};

// Playing tracks.
struct Play {
    TConfiguracion& c;

    TintConfig Virtual_Partner_Mode{true, "Play", "Virtual_Partner_Mode", c};
    TintConfig Animation_Time_Mode{true, "Play", "Animation_Time_Mode", c};
    TintConfig Modo_Animacion{true, "Play", "Modo_Animacion", c};
    TintConfig Enviar_Pos_Animacion{false, "Play", "Enviar_Pos_Animacion", c};
    TintConfig Enviar_Pos_AnimacionPDA{false, "Play", "Enviar_Pos_AnimacionPDA", c};
    TboolConfig Restart_when_Finish{true, "Play", "Restart_when_Finish", c};
    TboolConfig Draw_Pilot_Name{true, "Play", "Draw_Pilot_Name", c, true};
    TfloatConfig Velocidad{true, "Play", "Velocidad", c, 10};
};

struct Bitmaps {
    TConfiguracion& c;

    TintConfig Max_ECW_Cache{true, "Bitmaps", "Max_ECW_Cache", c, 100000000};
};

struct Navigation {
    TConfiguracion& c;

    TintConfig Short_Distance_Algorithm{true, "Navigation", "Short_Distance_Algorithm", c};
};

struct Marcas {
    TConfiguracion& c;

    TfloatConfig Proporcion_Nivel_Zoom{true, "Marcas", "Proporcion_Nivel_Zoom", c, 1};
};

struct Polilines {
    TConfiguracion& c;

    TboolConfig Magnet_EditPoliline{true, "Polilines", "Magnet_EditPoliline", c, true};
};

}  // namespace catalogue
