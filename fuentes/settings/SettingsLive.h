/*
 * Sets out two sections of the settings file, the live navigation settings and those for sending
 * positions, as plain structs whose members are the settings themselves. Neither struct has a
 * constructor: whoever builds one passes the configuration, plus the profiles for the first, and
 * the default member initialisers then create the items in order of declaration. Each item is
 * handed its section, its key and that shared configuration, mostly with a default as well, so the
 * declarations also serve as the table of keys and defaults. The quoted section and key are what a
 * stored value is found by. A member can be renamed freely, but a changed string loses the value
 * users have saved.
 */
#pragma once
#include "settings/ProfileSettings.h"
#include "settings/ServiceHosts.h"
#include "settings/SettingKinds.h"

// Settings of live navigation, recording and sending of positions.
//
// One struct a section of the file, one member a key; see TConfig.h. What isn't bound to the file (false)
// begins with its default at every start.
namespace catalogue {

// Moving map, recording, alarms, training. Speeds in m/s, distances in metres, times in seconds.
struct TiempoReal {
    // Must stay ahead of the settings, because members are initialised in order of declaration and
    // every initialiser below reads it. It is a reference, so the configuration has to outlive
    // this struct, and the struct can't be assigned to. With no constructor, the struct is built
    // as an aggregate, with the configuration first and the profiles second. A third value in
    // those braces would replace the initialiser of the first setting.
    TConfiguracion& c;
    // Needed only by the kinds with Rtng in their name, from Vehicle_Type on, which hold a value
    // per profile. It stands before them for the same reason as the configuration.
    ProfileConfig& p;

    // In minutes, unlike the other times here. The default lies outside every real zone: offsets
    // from UTC run from -720 to 840 minutes, while -1000 would be 16 h 40 min behind. So it can't
    // be mistaken for a zone somebody chose, as 0 could, which is UTC itself.
    TintConfig TimeZoneMinutes{true, "TiempoReal", "TimeZoneMinutes", c, -1000};
    TintConfig TimeZoneID{true, "TiempoReal", "TimeZoneID", c, 39};
    TintConfig OnRoadMagnet{true, "TiempoReal", "OnRoadMagnet", c, 3};
    TintConfig OnRoadMagnet_RouteDist{true, "TiempoReal", "OnRoadMagnet_RouteDist", c, 20};
    TintConfig OnRoadMagnet_StreetDist{true, "TiempoReal", "OnRoadMagnet_StreetDist", c, 200};
    TintConfig OnRoadMagnet_Bearing{true, "TiempoReal", "OnRoadMagnet_Bearing", c, 1};
    // Where the last argument is left out, as here, the constructor of the kind decides the
    // default. A change there reaches all such lines at once, so write the value out if a setting
    // depends on it.
    TintConfig OnRoadVirtualRouteDist_p{true, "TiempoReal", "OnRoadVirtualRouteDist_p", c};
    TintConfig Intervalo_Grabacion{true, "TiempoReal", "Intervalo_Grabacion", c, 1};
    TintConfig TripLog_NewNavigationAction{true, "TiempoReal", "TripLog_NewNavigationAction", c, 2};
    TintConfig CenterMode_MovingMap{true, "TiempoReal", "CenterMode_MovingMap", c, 2};
    TintConfig Dist_To_Recalc_OnRoad2{true, "TiempoReal", "Dist_To_Recalc_OnRoad2", c, 40};
    TintConfig Time_To_Recalc_OnRoad2{true, "TiempoReal", "Time_To_Recalc_OnRoad2", c, 2};
    TintConfig Track_Reduction{true, "TiempoReal", "Track_Reduction", c, 0};
    TintConfig ViewTrackRecordingPoints{true, "TiempoReal", "ViewTrackRecordingPoints", c, 500};
    TintConfig Campo_Ordenar_ListaMovingMap{true, "TiempoReal", "Campo_Ordenar_ListaMovingMap", c, -1};
    TintConfig Modo_Intervalo_Grabacion{true, "TiempoReal", "Modo_Intervalo_Grabacion", c};
    TintConfig Modo_Altura_Grabacion{true, "TiempoReal", "Modo_Altura_Grabacion", c, 3};
    TintConfig Espesor__Track_Movingmap{true, "TiempoReal", "Espesor__Track_Movingmap", c, 3};
    TintConfig Tipo_Simulador_Movingmap{true, "TiempoReal", "Tipo_Simulador_Movingmap", c, 1};
    TintConfig Add_Time_ActiveName{true, "TiempoReal", "Add_Time_ActiveName", c, 1};
    TintConfig Num_Mensajes_NMEA_Error{true, "TiempoReal", "Num_Mensajes_NMEA_Error", c, 50};
    TintConfig Future_Extrapolating{true, "TiempoReal", "Future_Extrapolating", c, 1000};
    TintConfig MinRefresh_Extrapolating{true, "TiempoReal", "MinRefresh_Extrapolating", c};
    TintConfig AutModeBearingSpeed{true, "TiempoReal", "AutModeBearingSpeed", c, 1};
    TintConfig ChipGPS{true, "TiempoReal", "ChipGPS", c};
    TintConfig SpeedAlertType{true, "TiempoReal", "SpeedAlertType", c, 2};
    TintConfig VarioWindow_p{true, "TiempoReal", "VarioWindow_p", c, 20};
    TintConfig CircunferenciaRueda_p{true, "TiempoReal", "CircunferenciaRueda_p", c, 2068};
    TintConfig MINSatellitesPosition{true, "TiempoReal", "MINSatellitesPosition", c};
    TintConfig Comsumo_CO2_g_per_km{true, "TiempoReal", "Comsumo_CO2_g_per_km", c, 109};
    TintConfig Comsumo_CO2_g_per_km_EssDies{true, "TiempoReal", "Comsumo_CO2_g_per_km_EssDies", c, 1};
    TintConfig XX_OffRoadOnRoadMode{true, "TiempoReal", "XX_OffRoadOnRoadMode", c};
    TintConfig Peso_Piloto{true, "TiempoReal", "Peso_Piloto", c, 80};
    TintConfig Edad_Piloto{true, "TiempoReal", "Edad_Piloto", c, 25};
    TintConfig HRM_Max_Piloto{true, "TiempoReal", "HRM_Max_Piloto", c, 200};
    TintConfig HRM_Rest_Piloto{true, "TiempoReal", "HRM_Rest_Piloto", c, 80};
    TintConfig Metodo_Energia_Estimada{true, "TiempoReal", "Metodo_Energia_Estimada", c, 4};
    TintConfig FM_TMC_Frequency{true, "TiempoReal", "FM_TMC_Frequency", c, 8760};
    TintConfig Ignore_TMC_Events{true, "TiempoReal", "Ignore_TMC_Events", c, 2};
    TintConfig Ignore_Far_TMC_Events{true, "TiempoReal", "Ignore_Far_TMC_Events", c, 200};
    TintConfig Grosor_Lineas_Aux_MovingMap{true, "TiempoReal", "Grosor_Lineas_Aux_MovingMap", c, 1};
    TintConfig Journey_Identifier{true, "TiempoReal", "Journey_Identifier", c};
    TintConfig Modo_Pintar_Track_MovingMap{true, "TiempoReal", "Modo_Pintar_Track_MovingMap", c};
    TintConfig Select_Pintar_Track_MovingMap{true, "TiempoReal", "Select_Pintar_Track_MovingMap", c};
    TintConfig Tout_Reabrir_Puerto{true, "TiempoReal", "Tout_Reabrir_Puerto", c, 5000};
    // Among the switches a default is written only where it is true. A line that ends with the
    // configuration takes the default of TboolConfig.
    TboolConfig TimeZoneAutoSummer{true, "TiempoReal", "TimeZoneAutoSummer", c, true};
    TboolConfig Show_Current_Track_In_Map{true, "TiempoReal", "Show_Current_Track_In_Map", c, true};
    TboolConfig AdjustClockWithGPS_p{true, "TiempoReal", "AdjustClockWithGPS_p", c, true};
    TboolConfig DrawOnRoadRouteArrows{true, "TiempoReal", "DrawOnRoadRouteArrows", c, true};
    // This and the next switch name the two directions of one link, and both are on by default.
    // Code that follows them has to end the circle itself, for example by checking that the other
    // one is already running before it starts it.
    TboolConfig NavigateWhenTriplogStart{true, "TiempoReal", "NavigateWhenTriplogStart", c, true};
    TboolConfig TriplogStartWhenNavigate{true, "TiempoReal", "TriplogStartWhenNavigate", c, true};
    TboolConfig NavigateStopWhenTriplogStop{true, "TiempoReal", "NavigateStopWhenTriplogStop", c, true};
    TboolConfig ShowTripReviewWhenTriplogStop{true, "TiempoReal", "ShowTripReviewWhenTriplogStop", c, true};
    TboolConfig AutoRotate_Acelerometro{true, "TiempoReal", "AutoRotate_Acelerometro", c};
    TboolConfig Voice_Message_GPS_Connect{true, "TiempoReal", "Voice_Message_GPS_Connect", c, true};
    TboolConfig WakeUpScreenAtWPT{true, "TiempoReal", "WakeUpScreenAtWPT", c, true};
    TboolConfig Draw_Lane_Info{true, "TiempoReal", "Draw_Lane_Info", c, true};
    TboolConfig View_Wind_Arrow{true, "TiempoReal", "View_Wind_Arrow", c};
    TboolConfig Sentido_Ordenar_ListaMovingMap{true, "TiempoReal", "Sentido_Ordenar_ListaMovingMap", c, true};
    TboolConfig Proteccion_Aberrantes{true, "TiempoReal", "Proteccion_Aberrantes", c};
    TboolConfig MostrarPuntoRecibido{true, "TiempoReal", "MostrarPuntoRecibido", c};
    TboolConfig Avisar_Apend_Track{true, "TiempoReal", "Avisar_Apend_Track", c, true};
    TboolConfig AskMovingMapTrackName{true, "TiempoReal", "AskMovingMapTrackName", c};
    TboolConfig Mostrar_Vectores_Vel_Accel{true, "TiempoReal", "Mostrar_Vectores_Vel_Accel", c};
    TboolConfig Change_Waypoint_Alarm{true, "TiempoReal", "Change_Waypoint_Alarm", c};
    TboolConfig Waypoint_Alarm{true, "TiempoReal", "Waypoint_Alarm", c, true};
    TboolConfig PlayVideosAttached{true, "TiempoReal", "PlayVideosAttached", c, true};
    TboolConfig PlayImagesAttached{true, "TiempoReal", "PlayImagesAttached", c, true};
    TboolConfig PlaySoundsAttached{true, "TiempoReal", "PlaySoundsAttached", c, true};
    TboolConfig PlayTextsAttached{true, "TiempoReal", "PlayTextsAttached", c, true};
    TboolConfig AskForPlayAttached{true, "TiempoReal", "AskForPlayAttached", c};
    TboolConfig OnClickPlayAttached{true, "TiempoReal", "OnClickPlayAttached", c};
    TboolConfig AskForChangeWaypoint{true, "TiempoReal", "AskForChangeWaypoint", c};
    TboolConfig SaveNearWaypoints{true, "TiempoReal", "SaveNearWaypoints", c};
    TboolConfig InfoCurrentMultiple{true, "TiempoReal", "InfoCurrentMultiple", c, true};
    TboolConfig Prohibir_Hibernar{true, "TiempoReal", "Prohibir_Hibernar", c};
    TboolConfig Usar_MultiColor_MovingMap{true, "TiempoReal", "Usar_MultiColor_MovingMap", c};
    TboolConfig Elastic_Line{true, "TiempoReal", "Elastic_Line", c};
    TboolConfig Always_Mobile_List{true, "TiempoReal", "Always_Mobile_List", c};
    TboolConfig Mark_Home_WPT{true, "TiempoReal", "Mark_Home_WPT", c};
    TboolConfig Animate_Extrapolating{true, "TiempoReal", "Animate_Extrapolating", c, true};
    TboolConfig Velocidad_Media_Usar_Tiempo_Track{true, "TiempoReal", "Velocidad_Media_Usar_Tiempo_Track", c,
                                                  true};
    TboolConfig Velocidad_Media_Usar_Vel_Routing{true, "TiempoReal", "Velocidad_Media_Usar_Vel_Routing", c,
                                                 true};
    TboolConfig Use_GPS_bearing{true, "TiempoReal", "Use_GPS_bearing", c, true};
    TboolConfig DisconectGPSwhenStop{true, "TiempoReal", "DisconectGPSwhenStop", c};
    TboolConfig ShowRADAR_alert{true, "TiempoReal", "ShowRADAR_alert", c, true};
    TboolConfig PlayRADAR_alert{true, "TiempoReal", "PlayRADAR_alert", c, true};
    TboolConfig UseSpeedGadget_p{true, "TiempoReal", "UseSpeedGadget_p", c};
    TboolConfig ConnectANTSensorsAtStart_p{true, "TiempoReal", "ConnectANTSensorsAtStart_p", c, true};
    TboolConfig Modo_Emergencia{true, "TiempoReal", "Modo_Emergencia", c};
    TboolConfig Show_Waypoints_At_Overview{true, "TiempoReal", "Show_Waypoints_At_Overview", c, true};
    TboolConfig Sexo_Piloto{true, "TiempoReal", "Sexo_Piloto", c};
    TboolConfig HRM_Manual_MaxRest{true, "TiempoReal", "HRM_Manual_MaxRest", c};
    TboolConfig Outdoor_Routing{true, "TiempoReal", "Outdoor_Routing", c};
    TboolConfig Show_TMC_Events{true, "TiempoReal", "Show_TMC_Events", c, true};
    TboolConfig AskReRoutingAtStart{true, "TiempoReal", "AskReRoutingAtStart", c};
    TboolConfig Use_TMC_for_Routing{true, "TiempoReal", "Use_TMC_for_Routing", c};
    TboolConfig AutoSearch_TMC{true, "TiempoReal", "AutoSearch_TMC", c, true};
    TboolConfig Color_Lineas_Aux_MovingMap_Invert{true, "TiempoReal", "Color_Lineas_Aux_MovingMap_Invert", c};
    TboolConfig Use_Checksum_NMEA{true, "TiempoReal", "Use_Checksum_NMEA", c, true};
    TfloatConfig MapRotatingSpeed{true, "TiempoReal", "MapRotatingSpeed", c, 0.5};
    // The scales come in pairs, one for standstill and one for 100 km/h, separately for the 2D and
    // the 3D view. In 2D the default grows from 1 to 2.777777, in 3D it doubles from 0.5 to 1.
    // Changing one value of a pair therefore also changes how strongly the zoom reacts to speed.
    TfloatConfig Autozoom_Scale_0Kmh_2D{true, "TiempoReal", "Autozoom_Scale_0Kmh_2D", c, 1};
    TfloatConfig Autozoom_Scale_100Kmh_2D{true, "TiempoReal", "Autozoom_Scale_100Kmh_2D", c, 2.777777};
    TfloatConfig Autozoom_Scale_0Kmh_3D{true, "TiempoReal", "Autozoom_Scale_0Kmh_3D", c, 0.5};
    TfloatConfig Autozoom_Scale_100Kmh_3D{true, "TiempoReal", "Autozoom_Scale_100Kmh_3D", c, 1};
    TfloatConfig Autozoom_Scale_User{true, "TiempoReal", "Autozoom_Scale_User", c, 1};
    TfloatConfig Espesor_m_Track_MovingMap{true, "TiempoReal", "Espesor_m_Track_MovingMap", c, 2};
    TfloatConfig Intervalo_Grabacion_Dist{true, "TiempoReal", "Intervalo_Grabacion_Dist", c, 100};
    TfloatConfig Umbral_HDOP{true, "TiempoReal", "Umbral_HDOP", c, 5};
    TfloatConfig Umbral_VDOP{true, "TiempoReal", "Umbral_VDOP", c, 2};
    TfloatConfig Prop_Desplazar_Movingmap{true, "TiempoReal", "Prop_Desplazar_Movingmap", c, 0.15};
    TfloatConfig Velocidad_Simulador{true, "TiempoReal", "Velocidad_Simulador", c, 10};
    // Holds a reciprocal, not a pressure: 1 / 1013.25 = 0.0009869232, with 1013.25 hPa being the
    // standard pressure at sea level. A pressure entered here directly would be wrong by a factor
    // of about a million. The time that belongs to it is kept in Vuz_Level_Pressure_INV_LastTime.
    TfloatConfig Vuz_Level_Pressure_INV{true, "TiempoReal", "Vuz_Level_Pressure_INV", c, 0.0009869232};
    TfloatConfig Cursor_Size{true, "TiempoReal", "Cursor_Size", c, 1};
    // 10 km/h, converted to the m/s used here: 10 / 3.6 = 2.777778.
    TfloatConfig MinSpeed_Extrapolating{true, "TiempoReal", "MinSpeed_Extrapolating", c, 2.777778};
    TfloatConfig Avanzar_DistNext_ANULADO_PASIEMPRE{true, "TiempoReal", "Avanzar_DistNext_ANULADO_PASIEMPRE",
                                                    c};
    TfloatConfig Avanzar_Avisos_Maniobras{true, "TiempoReal", "Avanzar_Avisos_Maniobras", c, 4};
    // Ten minutes in seconds. Tiempo_Cola_Track_Movingmap below is given the same way, its 7200
    // being two hours.
    TfloatConfig Velocidad_Media_Intervalo{true, "TiempoReal", "Velocidad_Media_Intervalo", c, 600};
    TfloatConfig CaladoBarco{true, "TiempoReal", "CaladoBarco", c, 1};
    TfloatConfig MinDistance_Moving_iPhone{true, "TiempoReal", "MinDistance_Moving_iPhone", c, 5};
    TfloatConfig DefaultRADAR_radius{true, "TiempoReal", "DefaultRADAR_radius", c, 1000};
    // No real speed is negative, so -1 stays distinct from every limit a user can enter, including
    // 0.
    TfloatConfig SpeedAlertRadar{true, "TiempoReal", "SpeedAlertRadar", c, -1};
    TfloatConfig BlockingSpeed{true, "TiempoReal", "BlockingSpeed", c};
    TfloatConfig Counter_CO2{true, "TiempoReal", "Counter_CO2", c};
    TfloatConfig Append_Altura_Maxima{true, "TiempoReal", "Append_Altura_Maxima", c};
    TfloatConfig Append_Velocidad_Maxima{true, "TiempoReal", "Append_Velocidad_Maxima", c};
    TfloatConfig VO2max_Piloto{true, "TiempoReal", "VO2max_Piloto", c, 40};
    TfloatConfig UserMaxSpeed{true, "TiempoReal", "UserMaxSpeed", c};
    TfloatConfig Total_Odometer{true, "TiempoReal", "Total_Odometer", c};
    TfloatConfig Total_Odometro_B{true, "TiempoReal", "Total_Odometro_B", c};
    TfloatConfig Tiempo_Cola_Track_Movingmap{true, "TiempoReal", "Tiempo_Cola_Track_Movingmap", c, 7200};
    TstringConfig Nom_Track_MovingMap{true, "TiempoReal", "Nom_Track_MovingMap", c, "movingmap.trk"};
    TstringConfig Nom_3DIcon_MovingMap{true, "TiempoReal", "Nom_3DIcon_MovingMap", c, "TrianguloDNP_3.3di"};
    TstringConfig Nom_3DIcon_MovingMap_Anim{true, "TiempoReal", "Nom_3DIcon_MovingMap_Anim", c,
                                            "sphere_red.3di"};
    // A list of field numbers separated by commas, whose order is part of the value. Some defaults
    // end with a comma and others, such as Campos_Status_MovingMap2_Perdo, don't, so code that
    // splits them must cope with an empty last piece.
    TstringConfig Campos_Status_MovingMap2{true, "TiempoReal", "Campos_Status_MovingMap2", c,
                                           "21,41,62,22,19,"};
    TstringConfig Campos_Status_MovingMap2__Ulsen{true, "TiempoReal", "Campos_Status_MovingMap2__Ulsen", c,
                                                  "21,306,58,62,41,37,63,"};
    TstringConfig Campos_Status_MovingMap2_Perdo{true, "TiempoReal", "Campos_Status_MovingMap2_Perdo", c,
                                                 "21,41,22,19,64,65,59,313"};
    // The training lists put a heading before the fields: a title, an underscore, a number, a
    // colon, then the field numbers. Here the title is the plain text "Trackattack" and the fields
    // are 346, 322, 373, 65 and 320. The number after the underscore isn't the count of fields, as
    // it is 8 here with five of them.
    TstringConfig Campos_Training_Trackattack{true, "TiempoReal", "Campos_Training_Trackattack", c,
                                              "Trackattack_8:346,322,373,65,320"};
    // In place of plain text the title can be a code in braces, which stands for a text such as
    // the one quoted at the end of the line. The file thus holds the code and not the words, and
    // the title isn't tied to one language.
    TstringConfig Campos_Training_ByTime{true, "TiempoReal", "Campos_Training_ByTime", c,
                                         "{H1008}_8:86,346,303,65,124"};  // "Training by time"
    TstringConfig Campos_Training_ByDistance{true, "TiempoReal", "Campos_Training_ByDistance", c,
                                             "{H1009}_8:86,346,301,65,124"};  // "Training by distance"
    TstringConfig Campos_Training_ByCalories{true, "TiempoReal", "Campos_Training_ByCalories", c,
                                             "{H1010}_8:65,346,325"};  // "Training by calories"
    // Again the number before the colon is independent of the list: 11 here, with eight fields
    // after it. Adding or removing a field doesn't call for changing it.
    TstringConfig Campos_Training_Free{true, "TiempoReal", "Campos_Training_Free", c,
                                       "{H1007}_11:86,346,306,325,388,41,65,124"};  // "Free training"
    TstringConfig Campos_Lista_MultiMovingMap{true, "TiempoReal", "Campos_Lista_MultiMovingMap", c,
                                              "605,906,903,904,607,21,62,41,606"};
    TstringConfig Campos_Lista_MultiMovingMapHist__{true, "TiempoReal", "Campos_Lista_MultiMovingMapHist__",
                                                    c, "605,903,904,905"};
    TstringConfig Campos_MovingMap_Video{true, "TiempoReal", "Campos_MovingMap_Video", c};
    TstringConfig Nombre_Fitx_Alarma2{true, "TiempoReal", "Nombre_Fitx_Alarma2", c, "beep.wav"};
    TstringConfig Nombre_Fitx_Alarma_Radar{true, "TiempoReal", "Nombre_Fitx_Alarma_Radar", c,
                                           "red_alert.wav"};
    TstringConfig AlarmWithoutAsk{true, "TiempoReal", "AlarmWithoutAsk", c, "ruc.wav"};
    TstringConfig Comanda_NMEA_MovingMap{true, "TiempoReal", "Comanda_NMEA_MovingMap", c};
    TstringConfig Track_Default_Simulador{true, "TiempoReal", "Track_Default_Simulador", c};
    TstringConfig Activated_Alarms{true, "TiempoReal", "Activated_Alarms", c};
    // A list with a single entry, 317, written with the closing comma that some of the field lists
    // have too.
    TstringConfig Predefined_Alarms{true, "TiempoReal", "Predefined_Alarms", c, "317,"};
    TstringConfig Append_Odometros{true, "TiempoReal", "Append_Odometros", c};
    TstringConfig Default_Navigation{true, "TiempoReal", "Default_Navigation", c, "N"};
    TstringConfig IsRoutingNow{true, "TiempoReal", "IsRoutingNow", c};
    TcolorConfig ColorInicial__Movingmap{true, "TiempoReal", "ColorInicial__Movingmap", c, 0x0000FF};
    TcolorConfig Color_Lineas_Aux_MovingMap{true, "TiempoReal", "Color_Lineas_Aux_MovingMap", c};
    // Goes with Vuz_Level_Pressure_INV. The fixed moment gives the item a valid time before
    // anything has been stored, and one that lies before any current clock reading.
    TTempsConfig Vuz_Level_Pressure_INV_LastTime{true, "TiempoReal", "Vuz_Level_Pressure_INV_LastTime", c,
                                                 TTemps(2000, 1, 1, 0, 0, 0)};
    TDifTempsConfig Append_Cronometro{true, "TiempoReal", "Append_Cronometro", c};
    TDifTempsConfig Animacion_Retardada{true, "TiempoReal", "Animacion_Retardada", c};
    // The degree sign is written as the octal escape \272, a single byte with the value 0xBA, so
    // the default doesn't depend on the encoding in which this source is saved. An octal escape
    // ends after three digits at most. A hexadecimal one would run on into the E that follows the
    // longitude, since E is a hexadecimal digit too.
    TcoordConfig LastGPSPosition{true, "TiempoReal", "LastGPSPosition", c, "A,41.579224\272N,2.538300\272E"};
    TVecStringConfig DistToNext_Poi_Types{true, "TiempoReal", "DistToNext_Poi_Types", c, "", 5};
    // From here on a setting has one value per profile. These kinds take the profiles where the
    // plain ones take the file flag, so a line can't be moved between the two groups by changing
    // its type alone. Their defaults are text, mostly eight values in the order of the profiles.
    // The compiler doesn't check that text, so a missing or surplus value goes unnoticed when
    // building.
    TintConfigRtngMode Vehicle_Type{p, "TiempoReal", "Vehicle_Type", c, "2,2,2,2,2,2,2,2"};
    // A few of the defaults, like this one, give a single value instead of eight.
    TintConfigRtng Pixels_Linea_Proa{p, "TiempoReal", "Pixels_Linea_Proa", c, "2000"};
    TintConfigRtng Distancia_Linea_Proa{p, "TiempoReal", "Distancia_Linea_Proa", c, "200"};
    TintConfigRtng Tiempo_Linea_Proa{p, "TiempoReal", "Tiempo_Linea_Proa", c, "20"};
    TintConfigRtng TrackUp_MovingMap{p, "TiempoReal", "TrackUp_MovingMap", c, "1,1,1,1,1,1,1,1", true};
    TintConfigRtng CambioMapa_MovingMap{p, "TiempoReal", "CambioMapa_MovingMap", c, "1,1,1,1,1,1,1,1", true};
    // Many lists fall into two halves of four, the first four profiles sharing one value and the
    // last four another: here on for the first half and off for the second. Keep the halves in
    // mind when editing, because a value that slips by one place lands on a different profile.
    TintConfigRtng Autorelieves_MovingMap{p, "TiempoReal",      "Autorelieves_MovingMap",
                                          c, "1,1,1,1,0,0,0,0", true};
    TintConfigRtng Usar_Anillo_Variable2{p, "TiempoReal", "Usar_Anillo_Variable2", c, "0,0,0,0,0,0,0,0"};
    TintConfigRtng Autozoom_MovingMap{p, "TiempoReal", "Autozoom_MovingMap", c, "0,0,0,0,0,0,0,0", true};
    // In metres: 100 for the first four profiles and 10000, that is 10 km, for the last four.
    TintConfigRtng Flight_Mode_Distance2{
        p, "TiempoReal", "Flight_Mode_Distance2", c, "100,100,100,100,10000,10000,10000,10000", true};
    // -1 isn't a possible waiting time, so it can be told apart from 0, which would be no wait at
    // all.
    TintConfigRtng Time_To_Recenter{p, "TiempoReal", "Time_To_Recenter", c, "-1,-1,-1,-1,-1,-1,-1,-1", true};
    TintConfigRtng PopupWake_Alert{p, "TiempoReal", "PopupWake_Alert", c, "10,10,10,10,0,0,0,0", true};
    TintConfigRtng Numero_Anillos_Variable2{p, "TiempoReal", "Numero_Anillos_Variable2", c,
                                            "1,1,1,1,0,0,0,0"};
    TintConfigRtng Mostrar_Radio_Giro2{p, "TiempoReal", "Mostrar_Radio_Giro2", c, "0,0,0,0,0,0,0,0"};
    TintConfigRtng Usar_Anillo_Fijo2{p, "TiempoReal", "Usar_Anillo_Fijo2", c, "1,1,1,1,0,0,0,0"};
    TintConfigRtng Usar_Paralelas_Proa2{p, "TiempoReal", "Usar_Paralelas_Proa2", c, "1,1,1,1,0,0,0,0"};
    TintConfigRtng Usar_Linea_Proa2{p, "TiempoReal", "Usar_Linea_Proa2", c, "1,1,1,1,0,0,0,0"};
    TintConfigRtng ModeBearing{p, "TiempoReal", "ModeBearing", c, "0,0,0,0,1,1,1,1", true};
    TintConfigRtng UseStaticNavigation_p{
        p, "TiempoReal", "UseStaticNavigation_p", c, "-1,-1,-1,-1,-1,-1,-1,-1", true};
    TintConfigRtng Peso_Equipamiento{p, "TiempoReal", "Peso_Equipamiento", c, "0.0"};
    TfloatConfigRtng Radio_Anillo_Variable2{p, "TiempoReal", "Radio_Anillo_Variable2", c,
                                            "5000,5000,5000,5000,5000,5000,5000,5000"};
    TfloatConfigRtng Radio_Anillo_Fijo2{p, "TiempoReal", "Radio_Anillo_Fijo2", c, "0,0,0,0,0,0,0,0"};
    // 0.14 m/s is about 0.5 km/h (0.14 * 3.6 = 0.504).
    TfloatConfigRtng MinSpeed_Moving2{p, "TiempoReal", "MinSpeed_Moving2", c, "0.14"};
    // In m/s, so the four values are about 3, 15, 80 and 20 km/h, for example 4.16 * 3.6 = 14.98.
    // The second half repeats the first. The order matches the pictures in Nom_Bitmap_MovingMap2,
    // where the slowest value falls on the walker and the next on the bicycle.
    TfloatConfigRtng CruiseSpeed{p, "TiempoReal", "CruiseSpeed", c,
                                 "0.83,4.16,22.22,5.55,0.83,4.16,22.22,5.55"};
    // Text values are separated by a bar, because the field lists further down use the comma and
    // the semicolon inside one value. The compiler joins the two literals without a gap, so the
    // fifth name, split across the lines, becomes "A1_red_walk.png". A comma typed between the
    // literals would turn the second into an argument of its own.
    TstringConfigRtng Nom_Bitmap_MovingMap2{p, "TiempoReal", "Nom_Bitmap_MovingMap2", c,
                                            "A1_red_walk.png|A1_red_bike.png|A1_red.png|A1_red.png|A1_red_"
                                            "walk.png|A1_red_bike.png|A1_red.png|A1_red.png"};
    // Also eight names, joined from two literals, with the break inside the fifth. The page lists
    // after it nest three levels: bars part the profiles, semicolons the pages of one profile,
    // commas the fields of one page. Each page begins with a heading like those of the training
    // lists. The profiles needn't have the same number of pages: the first has four, the fourth
    // three.
    TstringConfigRtng Nom_Bitmap_MovingMapAnim{p, "TiempoReal", "Nom_Bitmap_MovingMapAnim", c,
                                               "A2_green.png|A2_green.png|A2_green.png|A2_green.png|A2_green."
                                               "png|A2_green.png|A2_green.png|A2_green.png"};
    // "Navigation", "Trip", "Route", "Position"
    TstringConfigRtng Campos_Status_MovingMap_OnOffRoad11{
        p, "TiempoReal", "Campos_Status_MovingMap_OnOffRoad11", c,
        "{R137}_0:41,301,21,86;{H166}_11:86,19,340,341,346,323,65,124;{H220}_10:300,301,307,22,317,47,311;{"
        "H221}_8:59,383,373,337,338|"
        "{R137}_0:41,301,21,86;{H166}_11:86,19,340,341,346,323,65,124;{H220}_10:300,301,307,22,317,47,311;{"
        "H221}_8:59,383,373,337,338|"
        "{R137}_0:41,301,21,86;{H166}_11:86,19,340,341,346,323,65,124;{H220}_10:300,301,307,22,317,47,311;{"
        "H221}_8:59,383,373,337,338|"
        "{R137}_0:385,301,21,86;{H166}_11:86,19,340,341,311,323,65,317;{H220}_10:300,301,307,22,386,47,387|"
        "{R137}_0:303,301,21,86;{H166}_11:86,346,340,341,303,301,305,323;{E316}_7:19,383,47,66|"
        "{R137}_0:303,301,21,86;{H166}_11:86,346,340,341,303,301,305,323;{E316}_7:19,383,47,66|"
        "{R137}_0:303,301,21,86;{H166}_11:86,346,340,341,303,301,305,323;{E316}_7:19,383,47,66|"
        "{R137}_0:385,301,21,86;{H166}_11:86,19,340,341,311,323,65,317;{H220}_10:300,301,307,22,386,47,387|"};
    // "Navigation", "Trip", "Route", "Position"
    TstringConfigRtng Campos_Status_MovingMap_OnOffRoadANTPlus11{
        p, "TiempoReal", "Campos_Status_MovingMap_OnOffRoadANTPlus11", c,
        "{R137}_0:41,301,21,86;{H166}_11:376,377,381,322,346,323,65,124;{H220}_10:300,301,307,22,317,47,311;{"
        "H221}_8:59,383,373,337,338|"
        "{R137}_0:41,301,21,86;{H166}_11:376,377,381,322,346,323,65,124;{H220}_10:300,301,307,22,317,47,311;{"
        "H221}_8:59,383,373,337,338|"
        "{R137}_0:41,301,21,86;{H166}_11:376,377,381,322,346,323,65,124;{H220}_10:300,301,307,22,317,47,311;{"
        "H221}_8:59,383,373,337,338|"
        "{R137}_0:385,301,21,86;{H166}_11:86,19,340,341,311,323,65,317;{H220}_10:300,301,307,22,386,47,387|"
        "{R137}_0:303,301,21,86;{H166}_11:376,377,381,322,303,301,305,323;{E316}_7:19,383,47,66|"
        "{R137}_0:303,301,21,86;{H166}_11:376,377,381,322,303,301,305,323;{E316}_7:19,383,47,66|"
        "{R137}_0:303,301,21,86;{H166}_11:376,377,381,322,303,301,305,323;{E316}_7:19,383,47,66|"
        "{R137}_0:303,301,21,86;{H166}_11:376,377,381,322,303,301,305,323;{E316}_7:19,383,47,66|"};
    // One literal per profile, each closed by its own bar, so there are eight bars for eight
    // values, whereas the picture names have only seven between them. Code that splits these texts
    // must not take the empty rest after the last bar for a ninth profile. The last four profiles
    // have 501, 502 and 503 in addition to what the first four list.
    TstringConfigRtng Campos_Status_MapElements{p, "TiempoReal", "Campos_Status_MapElements", c,
                                                "500,504,505,506|"
                                                "500,504,505,506|"
                                                "500,504,505,506|"
                                                "500,504,505,506|"
                                                "500,501,502,503,504,505,506|"
                                                "500,501,502,503,504,505,506|"
                                                "500,501,502,503,504,505,506|"
                                                "500,501,502,503,504,505,506|"};
};

// Sending of the own position, and friends.
struct GPRS {
    // Comes first for the same reason as in TiempoReal. There are no profiles here, so everything
    // in this section holds for all of them alike.
    TConfiguracion& c;

    // 80 is the standard port of HTTP. It is a setting of its own, and nothing here adjusts it
    // when the address in GPRS_Friends_Sending_Host__ changes.
    TintConfig GPRS_Sending_Port{true, "GPRS", "GPRS_Sending_Port", c, 80};
    TintConfig GPRS_Sending_Timing{true, "GPRS", "GPRS_Sending_Timing", c, 15};
    TintConfig GPRS_Sending_PointsPerPacket{true, "GPRS", "GPRS_Sending_PointsPerPacket", c, 4};
    TintConfig GPRS_Last_Time{true, "GPRS", "GPRS_Last_Time", c};
    TintConfig GPRS_Kbyte_reconnect{true, "GPRS", "GPRS_Kbyte_reconnect", c, 500};
    TintConfig GPRS_Envia_por_web{true, "GPRS", "GPRS_Envia_por_web", c};
    TintConfig GPRS_parameter{true, "GPRS", "GPRS_parameter", c};
    // The one switch here that isn't bound to the file. Having been on in the last run doesn't
    // turn it on again, so sending the position has to be started anew after each start of the
    // program. Passing true would carry it over from run to run. GPRS_Sending_Config_Ok, next to
    // it, is bound and does survive.
    TboolConfig GPRS_Sending_Enabled{false, "GPRS", "GPRS_Sending_Enabled", c};
    TboolConfig GPRS_Sending_Config_Ok{true, "GPRS", "GPRS_Sending_Config_Ok", c};
    TboolConfig GPRS_ActivateFriends_at_Start{true, "GPRS", "GPRS_ActivateFriends_at_Start", c};
    // The constant is only the default. An address already stored in the file takes precedence, so
    // changing the constant doesn't reach users who have one saved.
    TstringConfig GPRS_Friends_Sending_Host__{true, "GPRS", "GPRS_Friends_Sending_Host__", c,
                                              services::kUrlFriends};
    // Text and not a number, so leading zeros survive: "0000" kept as an integer would come back
    // as 0.
    TstringConfig GPRS_Sending_Id{true, "GPRS", "GPRS_Sending_Id", c, "0000"};
    TstringConfig GPRS_User_Name{true, "GPRS", "GPRS_User_Name", c};
    TstringConfig GPRS_Sending_Nick{true, "GPRS", "GPRS_Sending_Nick", c};
    TstringConfig GPRS_Sending_Email{true, "GPRS", "GPRS_Sending_Email", c};
    TstringConfig GPRS_iOS_pushToken{true, "GPRS", "GPRS_iOS_pushToken", c};
    // This kind is for values that are enciphered in the file, with the key from SettingsKey().
    // Such a value can only be read together with the "gps.key" it was written with, so after the
    // settings are copied alone the password has to be entered again. Declaring it as
    // TstringConfig would write it in the clear and would no longer fit what is already stored.
    TCryptStringConfig GPRS_User_Password{true, "GPRS", "GPRS_User_Password", c, "", true};
    TCryptStringConfig Password_Private_Channel{true, "GPRS", "Password_Private_Channel", c, "", true};
    // The exception to one member a key: a single object looks after four keys, for the field, the
    // direction, the coordinates and the kind of position to sort by. The key names therefore
    // differ from the name of the member, and there is no file flag. The names are general ones,
    // and it is the section that sets them apart from similar keys elsewhere.
    TModoOrdenarElems SortOrder{
        "GPRS", "Campo_Ordenar", "Sentido_Ordenar", "Coords_Ordenar", "KindPos_Ordenar", c, 3201};
};

}  // namespace catalogue
