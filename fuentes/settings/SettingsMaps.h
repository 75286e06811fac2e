/*
 * Groups typed settings in plain structs, so that code reaches a setting through a member instead
 * of looking up its section and key as text. A struct is built from a TConfiguracion, and some
 * also from a ProfileConfig; the member initialisers pass these references on, together with the
 * section, the key and often a default. The structs have no methods: reading, storing and limiting
 * a value is the work of the setting types. They don't own the two objects, which must outlive
 * them. Section and key texts tie a setting to the file; member names matter to the code alone.
 */
#pragma once
#include "settings/ProfileSettings.h"
#include "settings/SettingKinds.h"

// Settings of maps, coordinates, colours and how data are shown.
//
// One struct a section of the file, one member a key; see TConfig.h. What isn't bound to the file (false)
// begins with its default at every start.
namespace catalogue {

// How maps are opened and painted.
struct Mapa {
    // Must stay the first member. Members are initialised in the order they are declared and the
    // settings below take c in their initialisers, so a setting moved above it would get a
    // reference not yet bound. There is no constructor: the struct is an aggregate filled by
    // braces, as in Mapa{config}, and the settings then come from their initialisers. Because a
    // reference can't be rebound, one Mapa can't be assigned to another.
    TConfiguracion& c;

    // Read the arguments as bound to the file, section, key, configuration, default. Where the
    // default is left out, as here, the setting type supplies it, so look there before relying on
    // a first value. A line copied to make a new setting needs a key of its own, or two members
    // would stand for one entry.
    TintConfig MapsMaxNumber{true, "Mapa", "MapsMaxNumber", c};
    TintConfig PintarBrujula{true, "Mapa", "PintarBrujula", c, 1};
    TintConfig Paint_with_Bands_9x{true, "Mapa", "Paint_with_Bands_9x", c, 2};
    TintConfig PrimaryMapMode{true, "Mapa", "PrimaryMapMode", c, 1};
    TintConfig Maximum_MegaRAM_for_Maps{true, "Mapa", "Maximum_MegaRAM_for_Maps", c};
    TintConfig Num_Map_Download{true, "Mapa", "Num_Map_Download", c, 1};
    // The default 250 is followed by the limits 0 and 1000. The plain TintConfig lines pass no
    // limits, so an integer that needs them takes this type, and a new default has to lie within
    // them. The _v25 belongs to the key: with another suffix the setting would look for another
    // entry and leave a value stored under this one unread.
    TintConfigRange Maximum_MegaRAM_Cache_Maps_v25{true, "Mapa", "Maximum_MegaRAM_Cache_Maps_v25", c, 250,
                                                   0,    1000};
    // The one setting in this header that passes false. It has a section and a key like the
    // others, but a change to it lasts only until the program ends. Passing true would make the
    // choice survive a restart.
    TboolConfig Draw_Map_File_Tiles{false, "Mapa", "Draw_Map_File_Tiles", c};
    TboolConfig Pintar_RecuadrosMapas{true, "Mapa", "Pintar_RecuadrosMapas", c, true};
    TboolConfig LoadAllMaps{true, "Mapa", "LoadAllMaps", c};
    TboolConfig UseTrapezoidMatrix{true, "Mapa", "UseTrapezoidMatrix", c, true};
    TboolConfig Pinta_Labels_Rejilla_Grad{true, "Mapa", "Pinta_Labels_Rejilla_Grad", c};
    TboolConfig Pinta_Labels_Rejilla_Proy{true, "Mapa", "Pinta_Labels_Rejilla_Proy", c};
    TboolConfig Pinta_Rejilla_UTM{true, "Mapa", "Pinta_Rejilla_UTM", c};
    TboolConfig Pinta_Rejilla_Grados{true, "Mapa", "Pinta_Rejilla_Grados", c};
    TboolConfig Grid_with_Primary_Map_Datum{true, "Mapa", "Grid_with_Primary_Map_Datum", c};
    TboolConfig Pintar_mapas_halftone{true, "Mapa", "Pintar_mapas_halftone", c, true};
    TboolConfig DrawMapsShadingRelief{true, "Mapa", "DrawMapsShadingRelief", c, true};
    TboolConfig Pintar_Calibracion{true, "Mapa", "Pintar_Calibracion", c};
    TboolConfig Draw_Net_Info{true, "Mapa", "Draw_Net_Info", c};
    TboolConfig Paint_Info_Debug{true, "Mapa", "Paint_Info_Debug", c};
    TboolConfig ShowPOIs_on_Map{true, "Mapa", "ShowPOIs_on_Map", c, true};
    TboolConfig AntiAliasing{true, "Mapa", "AntiAliasing", c, true};
    TboolConfig DrawStreetArrows{true, "Mapa", "DrawStreetArrows", c, true};
    TboolConfig DrawStreetNames{true, "Mapa", "DrawStreetNames", c, true};
    TboolConfig AutoLoad_RemoteMaps{true, "Mapa", "AutoLoad_RemoteMaps", c, true};
    TboolConfig ShowSeabedAreas{true, "Mapa", "ShowSeabedAreas", c};
    TboolConfig Show_Maps_As_Tree{true, "Mapa", "Show_Maps_As_Tree", c};
    TboolConfig Pintar_en_BitmapBase{true, "Mapa", "Pintar_en_BitmapBase", c, true};
    TboolConfig Show_All_Maps{true, "Mapa", "Show_All_Maps", c, true};
    TboolConfig Scan_forMaps_NextTime{true, "Mapa", "Scan_forMaps_NextTime", c};
    TfloatConfig Escala_Rejilla_UTM{true, "Mapa", "Escala_Rejilla_UTM", c};
    TfloatConfig Escala_Rejilla_Grados{true, "Mapa", "Escala_Rejilla_Grados", c};
    TfloatConfig Intersection_Tolerance_Dist{true, "Mapa", "Intersection_Tolerance_Dist", c, 0.5};
    TfloatConfig ECW_Compresion{true, "Mapa", "ECW_Compresion", c, 30};
    // Negative at the start, so a check that accepts only values from 0 up would reject the
    // default itself.
    TfloatConfig Brightness_Night_Map{true, "Mapa", "Brightness_Night_Map", c, -50};
    TfloatConfig Resolucion_Pant_mmPIX{true, "Mapa", "Resolucion_Pant_mmPIX", c, 0.48};
    // A bare file name without a folder. Code that opens it has to add the folder, or the name is
    // taken relative to the current directory.
    TstringConfig DGN_Seed_File{true, "Mapa", "DGN_Seed_File", c, "seed2d.dgn"};
    TstringConfig DefaultCountry{true, "Mapa", "DefaultCountry", c};
    TstringConfig PrimaryProjection{true, "Mapa", "PrimaryProjection", c};
    TstringConfig Index_Map{true, "Mapa", "Index_Map", c};
    // Starts at midnight on 1 January 2000, a valid date long past. Code that takes the time since
    // the last scan therefore gets a large positive span on a first run and needs no special case
    // for a date that was never set.
    TTempsConfig LastTime_Scan_forMaps{true, "Mapa", "LastTime_Scan_forMaps", c, TTemps(2000, 1, 1, 0, 0, 0)};
    TDifTempsConfig Scan_forMaps_Interval{true, "Mapa", "Scan_forMaps_Interval", c};
};

// Datums by their number in the list, coordinate systems as EProyeccion.
struct Coordenadas {
    TConfiguracion& c;

    // Datum_Import, Datum and DatumDisplay are separate entries, so changing one leaves the other
    // two as they are. As the number is a place in the list of datums, inserting or reordering
    // datums would change what numbers already stored refer to; new ones belong at the end.
    TintConfig Datum_Import{true, "Coordenadas", "Datum_Import", c};
    // UTM zones run from 1 to 60, each 6 degrees wide, counted eastwards from 180 W. Zone 30 thus
    // begins at (30 - 1) * 6 - 180 = -6 and covers 6 W to 0. No limits are passed here, so the
    // type isn't told that 0 or 61 is no zone.
    TintConfig Default_UTM_Zone{true, "Coordenadas", "Default_UTM_Zone", c, 30};
    TintConfig Datum{true, "Coordenadas", "Datum", c};
    TintConfig DatumDisplay{true, "Coordenadas", "DatumDisplay", c};
    // The file holds the number of the EProyeccion value, 1 by default both here and in
    // Sistema_Guardar. Renumbering that enumeration would silently give stored settings another
    // system.
    TintConfig Sistema{true, "Coordenadas", "Sistema", c, 1};
    TintConfig Sistema_Guardar{true, "Coordenadas", "Sistema_Guardar", c, 1};
    TintConfig Modo_Grados_Min_Seg{true, "Coordenadas", "Modo_Grados_Min_Seg", c, 2};
    TintConfig Precision_Display{true, "Coordenadas", "Precision_Display", c};
    TintConfig Proyection_Blue_Nums{true, "Coordenadas", "Proyection_Blue_Nums", c, 3};
    // One text with three parts joined by commas: 19, Automatic and 0. A new default needs the
    // same parts in the same order, since nothing but their place tells them apart.
    TstringConfig Default_Projection{true, "Coordenadas", "Default_Projection", c, "19,Automatic,0"};
};

// Colours, pens and palettes. Notations differ by type: a single colour is a number such as
// 0xFF0000, a pen is a text whose colours carry the 0x, and Basic__Colors is a text whose colours
// don't. Adapt a value before copying it from one kind to another. Within this struct the name
// Rutas means the colour setting, which hides the struct Rutas of the same namespace.
struct Colores {
    TConfiguracion& c;

    TstringConfig Hypsometric_Colors{true, "Colores", "Hypsometric_Colors", c, "default.hipcolrs"};
    // Fourteen colours of six hexadecimal digits. After black and white come six made of 00 and
    // FF, then the same six in the same order with 77 in place of FF: FF0000 is third and its
    // darker partner 770000 ninth, six places on. Inserting a colour in the middle would break
    // that distance.
    TstringConfig Basic__Colors{
        true, "Colores", "Basic__Colors", c,
        "000000,FFFFFF,FF0000,00FF00,0000FF,FFFF00,FF00FF,00FFFF,770000,007700,000077,777700,770077,007777"};
    TcolorConfig Rutas{true, "Colores", "Rutas", c, 0xFF0000};
    TcolorConfig Color_Marco_Mapas{true, "Colores", "Color_Marco_Mapas", c, 0x505050};
    TcolorConfig Color_Fondo_Mapa{true, "Colores", "Color_Fondo_Mapa", c, 0xFFFFFF};
    TcolorConfig Color_Routing{true, "Colores", "Color_Routing", c, 0x00FF00};
    TcolorConfig Color_Malla_UTM{true, "Colores", "Color_Malla_UTM", c, 0x808080};
    TcolorConfig Color_Malla_Grados{true, "Colores", "Color_Malla_Grados", c, 0x969696};
    TcolorConfig Color_Malla_Minutos{true, "Colores", "Color_Malla_Minutos", c, 0x467896};
    TcolorConfig Color_Linea_Nivel{true, "Colores", "Color_Linea_Nivel", c, 0x004080};
    TcolorConfig Color_Track_Suelo{true, "Colores", "Color_Track_Suelo", c, 0x777777};
    // Five parts joined by commas. This pen and PenLineToWptOutErr agree in the first four and
    // differ in the last, 0x000000 here and 0x0000FF there, so a change to the common look has to
    // be made in both texts.
    TPenConfig PenLineToWptOut{true, "Colores", "PenLineToWptOut", c, "0x00FFFF,4,6,doble,0x000000"};
    TPenConfig PenLineToWptOutErr{true, "Colores", "PenLineToWptOutErr", c, "0x00FFFF,4,6,doble,0x0000FF"};
};

// Waypoints: the style of new ones, and how all are shown.
struct Balizas {
    TConfiguracion& c;

    TintConfig WptBackgroundMode{true, "Balizas", "WptBackgroundMode", c, 2};
    TintConfig RbkWptBackgroundMode{true, "Balizas", "RbkWptBackgroundMode", c};
    TintConfig TextPos{true, "Balizas", "TextPos", c};
    // Starts at -1, which can't be a place counted from 0. Code that uses the number as an index
    // has to test for it first.
    TintConfig PresentationMode{true, "Balizas", "PresentationMode", c, -1};
    TintConfig Mode_Sending_Names{true, "Balizas", "Mode_Sending_Names", c};
    TintConfig Circle_Thinkness{true, "Balizas", "Circle_Thinkness", c, 1};
    TboolConfig Texto_Transp{true, "Balizas", "Texto_Transp", c, true};
    TboolConfig Use_Active_WPT_File{true, "Balizas", "Use_Active_WPT_File", c, true};
    TboolConfig Draw_Circle{true, "Balizas", "Draw_Circle", c, true};
    TboolConfig Hide_Found_Geocaches{true, "Balizas", "Hide_Found_Geocaches", c, true};
    TboolConfig Attach_Screenshot_WPT{true, "Balizas", "Attach_Screenshot_WPT", c};
    TfloatConfig Wpt_Icon_Scale{true, "Balizas", "Wpt_Icon_Scale", c, 1};
    TfloatConfig Wpt_Distance_Atach_ToTrack{true, "Balizas", "Wpt_Distance_Atach_ToTrack", c, 400};
    TstringConfig Simbolo{true, "Balizas", "Simbolo", c, "Waypoint"};
    TstringConfig Name_Active_WPT_File{true, "Balizas", "Name_Active_WPT_File", c};
    TstringConfig Default_Wpt_Name{true, "Balizas", "Default_Wpt_Name", c, "wpt"};
    TcolorConfig Color{true, "Balizas", "Color", c, 0x0000FF};
    TcolorConfig Color_Fondo{true, "Balizas", "Color_Fondo", c, 0xFFFFFF};
    TcolorConfig Circle_Color{true, "Balizas", "Circle_Color", c, 0xFF0000};
    // Graficas hands the same text "@" to its own Fuente, so a change in how TFontConfig reads it
    // affects both. The two entries don't collide, because the section is part of what identifies
    // a setting.
    TFontConfig Fuente{true, "Balizas", "Fuente", c, "@"};
    // An exception to one member a key: this one setting spans four keys of the section, and takes
    // no leading bool. The keys are told apart by position alone, so swapping two of these strings
    // would still compile but would mix up the stored values. The last argument, 713, is also the
    // first number of Fields_List_Waypoint in Campos.
    TModoOrdenarElems Wpts_Sort{"Balizas",
                                "Wpts_Campo_Ordenar",
                                "Wpts_Sentido_Ordenar",
                                "Wpts_Coords_Ordenar",
                                "Wpts_KindPos_Ordenar",
                                c,
                                713};
};

// Charts.
struct Graficas {
    TConfiguracion& c;

    TintConfig Estilo{true, "Graficas", "Estilo", c};
    TintConfig ParamX_Graficas{true, "Graficas", "ParamX_Graficas", c, -1};
    // Kept as a plain integer, though written in hexadecimal: 0xFFFFFF is 16777215. The colours of
    // the other structs use TcolorConfig, so code that handles settings by type won't meet
    // Background and Background2 among the colours.
    TintConfig Background{true, "Graficas", "Background", c, 0xFFFFFF};
    TintConfig Background2{true, "Graficas", "Background2", c, 0xC0C0C0};
    TintConfig IgnorarDia{true, "Graficas", "IgnorarDia", c};
    TintConfig Graficas_Zooming_Axis{true, "Graficas", "Graficas_Zooming_Axis", c};
    TboolConfig CamposExtra{true, "Graficas", "CamposExtra", c};
    TboolConfig Leyenda{true, "Graficas", "Leyenda", c};
    TboolConfig Gradient{true, "Graficas", "Gradient", c, true};
    TboolConfig ActivaBackImage{true, "Graficas", "ActivaBackImage", c};
    TboolConfig Graficas_Zooming_Ventana{true, "Graficas", "Graficas_Zooming_Ventana", c};
    TstringConfig BackImage{true, "Graficas", "BackImage", c};
    TFontConfig Fuente{true, "Graficas", "Fuente", c, "@"};
};

// Data fields, as numbers joined by ",".
struct Campos {
    TConfiguracion& c;
    // Second in the braces, so the struct is built as Campos{c, p}. It must stay above the
    // settings of the Rtng types, which take p where the others take the leading bool.
    ProfileConfig& p;

    TintConfig Colorear{true, "Campos", "Colorear", c, -1};
    // Has its own key and starts at 6, while Colorear starts at -1. The declarations don't link
    // the two, so code that changes one has to update the other itself where they should follow
    // each other.
    TintConfig ColorearOld{true, "Campos", "ColorearOld", c, 6};
    TintConfig Campo_Calendar_Libro{true, "Campos", "Campo_Calendar_Libro", c, 112};
    TintConfig ModoAutomatico{true, "Campos", "ModoAutomatico", c};
    TstringConfig Fields_List_TrackLegChangeAlarm{true, "Campos", "Fields_List_TrackLegChangeAlarm", c,
                                                  "241,242,243,244,245,246"};
    // Ends with a comma, as do several lists here, while others don't. Splitting this one at each
    // comma gives seven pieces for six numbers, the last of them empty. Code that reads these
    // lists has to skip an empty piece rather than turn it into field 0, which is a real entry
    // here.
    TstringConfig BarraStatus{true, "Campos", "BarraStatus", c, "0,1,2,6,23,3,"};
    TstringConfig Lista_Puntos2{true, "Campos", "Lista_Puntos2", c, "15,14,34,35,24,6,3,"};
    TstringConfig Roadbook{true, "Campos", "Roadbook", c, "343,14,1301,6,331,332,97"};
    TstringConfig GraficaLeyenda{true, "Campos", "GraficaLeyenda", c, "112,124,119,121"};
    TstringConfig LibroVuelo{true, "Campos", "LibroVuelo", c};
    TstringConfig Fields_List_MapElements{true, "Campos", "Fields_List_MapElements", c,
                                          "500,501,502,503,504,505,506"};
    TstringConfig Campos_Expandidos_Props{true, "Campos", "Campos_Expandidos_Props", c};
    // Inside Campos this name means the setting and hides the struct Graficas declared above; the
    // type has to be written catalogue::Graficas.
    TstringConfig Graficas{true, "Campos", "Graficas", c, "6,"};
    TstringConfig Campos_Hint_Track{true, "Campos", "Campos_Hint_Track", c, "34,35,6,15,78"};
    TstringConfig Campos_Hint_Mapa{true, "Campos", "Campos_Hint_Mapa", c, "858"};
    TstringConfig TrackList_Perdo{true, "Campos", "TrackList_Perdo", c, "149,133,108,109,110,116,126,153"};
    TstringConfig TrackList_Ulsen{true, "Campos", "TrackList_Ulsen", c, "149,133,101,102,108,109,110,"};
    TstringConfig LegList_Ulsen{true, "Campos", "LegList_Ulsen", c};
    TstringConfig LegList_Perdo{true, "Campos", "LegList_Perdo", c};
    TstringConfig Campos_Lista_Waypoints{true, "Campos", "Campos_Lista_Waypoints", c};
    TstringConfig Fields_Wpts_Rute{true, "Campos", "Fields_Wpts_Rute", c};
    // Field numbers are shared between lists. Renumbering 713, for example, means changing this
    // default, those of Fields_List_Waypoint and Campos_Resumen_Waypoint and that of Wpts_Sort in
    // Balizas; lists already stored in a file would still hold the old number.
    TstringConfig Fields_List_Track{true, "Campos", "Fields_List_Track", c,
                                    "108,109,112,124,127,153,161,162,182,185,186,223,227,228,232,713"};
    TstringConfig Fields_List_Waypoint{true, "Campos", "Fields_List_Waypoint", c, "713,741,702,707,743"};
    TstringConfig Fields_List_MovingMap{true, "Campos", "Fields_List_MovingMap", c};
    TstringConfig Fields_List_RemoteElement{true, "Campos", "Fields_List_RemoteElement", c, "153,124"};
    TstringConfig Fields_List_RemoteGroup{true, "Campos", "Fields_List_RemoteGroup", c};
    TstringConfig Fields_List_RemoteProvider{true, "Campos", "Fields_List_RemoteProvider", c};
    TstringConfig Fields_List_RemoteData{true, "Campos", "Fields_List_RemoteData", c};
    // The commas belong to the value: this is one list of three fields, not three separate values.
    // Compare the numeric Rtng settings, whose defaults use the comma between eight values. The
    // trailing underscore is part of the key.
    TstringConfigRtng Campos_Resumen_Track_{p, "Campos", "Campos_Resumen_Track_", c, "185,112,124"};
    TstringConfigRtng Campos_Resumen_Tramo{p, "Campos", "Campos_Resumen_Tramo", c, "185,108,124"};
    TstringConfigRtng Campos_Resumen_Waypoint{p, "Campos", "Campos_Resumen_Waypoint", c, "713,707"};
};

// How tracks are divided into legs, filtered, measured and painted. Related settings also lie
// elsewhere, such as Color_Track_Suelo in Colores and the field lists in Campos, so search by
// section and key before adding one.
struct Tracks {
    TConfiguracion& c;
    ProfileConfig& p;

    TintConfig TrackLegMode{true, "Tracks", "TrackLegMode", c};
    // Takes whole numbers, whereas its counterpart TrackLegDistanceInterval is a TfloatConfig.
    // Each has its own key, so changing the interval of time leaves that of distance at its value.
    TintConfig TrackLegTimeInterval{true, "Tracks", "TrackLegTimeInterval", c, 3600};
    TintConfig TrackTransparency2{true, "Tracks", "TrackTransparency2", c};
    TintConfig Altitude_Mode_Baro_GPS_2{true, "Tracks", "Altitude_Mode_Baro_GPS_2", c, 2};
    TintConfig DefaultTrackFormat{true, "Tracks", "DefaultTrackFormat", c, 1};
    TintConfig Default_Naming_Track{true, "Tracks", "Default_Naming_Track", c, 5};
    TintConfig Modo_Pintar_Puntos_Track{true, "Tracks", "Modo_Pintar_Puntos_Track", c};
    TintConfig MaximumAdvanceDistanceToChangeWPT2{true, "Tracks", "MaximumAdvanceDistanceToChangeWPT2", c,
                                                  50};
    // The seven filters from here to Filtro_Categoria_Terreno start at -1, a number that no
    // category counted from 0 can have. With 0 as default, a fresh start could not be told from a
    // choice of the first category.
    TintConfig Filtro_Categoria_Idioma3{true, "Tracks", "Filtro_Categoria_Idioma3", c, -1};
    TintConfig Filtro_Categoria_Actividad{true, "Tracks", "Filtro_Categoria_Actividad", c, -1};
    TintConfig Filtro_Categoria_Dificultad{true, "Tracks", "Filtro_Categoria_Dificultad", c, -1};
    TintConfig Filtro_Categoria_Rating{true, "Tracks", "Filtro_Categoria_Rating", c, -1};
    TintConfig Filtro_Categoria_Ciclability{true, "Tracks", "Filtro_Categoria_Ciclability", c, -1};
    TintConfig Filtro_Categoria_Circular{true, "Tracks", "Filtro_Categoria_Circular", c, -1};
    TintConfig Filtro_Categoria_Terreno{true, "Tracks", "Filtro_Categoria_Terreno", c, -1};
    TintConfig Navigated_Track_Thickness{true, "Tracks", "Navigated_Track_Thickness", c, 6};
    // 255 is the highest value of an eight-bit alpha, which by the usual convention is fully
    // opaque. A larger number would not fit into one byte.
    TintConfig Navigated_Track_Ext_Alpha{true, "Tracks", "Navigated_Track_Ext_Alpha", c, 255};
    TboolConfig DrawTrackArrows{true, "Tracks", "DrawTrackArrows", c};
    TboolConfig TrackLegChangeAlarm{true, "Tracks", "TrackLegChangeAlarm", c, true};
    TboolConfig Use_Flight_for_Track{true, "Tracks", "Use_Flight_for_Track", c, true};
    TboolConfig ShowWindArrows{true, "Tracks", "ShowWindArrows", c};
    TboolConfig Ignore_Error_Points2{true, "Tracks", "Ignore_Error_Points2", c, true};
    TboolConfig Draw_LandAltitude_Graph{true, "Tracks", "Draw_LandAltitude_Graph", c};
    TboolConfig Navigated_Track_Highlight{true, "Tracks", "Navigated_Track_Highlight", c, true};
    TboolConfig Navigated_Track_2Colors{true, "Tracks", "Navigated_Track_2Colors", c, true};
    TboolConfig Navigated_Track_Dashed{true, "Tracks", "Navigated_Track_Dashed", c};
    TboolConfig Recenter_Screen_Adding_WPT{true, "Tracks", "Recenter_Screen_Adding_WPT", c, true};
    TfloatConfig TrackLegDistanceInterval{true, "Tracks", "TrackLegDistanceInterval", c, 1000};
    TfloatConfig AppendPreviousTrackTime{true, "Tracks", "AppendPreviousTrackTime", c};
    TfloatConfig Guilty_Triangle_Percent{true, "Tracks", "Guilty_Triangle_Percent", c, 20};
    TfloatConfig Minimum_Altitude_Thermal{true, "Tracks", "Minimum_Altitude_Thermal", c, 100};
    TfloatConfig Minumum_Altitude_Acumulation{true, "Tracks", "Minumum_Altitude_Acumulation", c, 5};
    TfloatConfig Slope_Distance_To_Use{true, "Tracks", "Slope_Distance_To_Use", c, 100};
    TfloatConfig DistanceForSlopeNextDist{true, "Tracks", "DistanceForSlopeNextDist", c, 100};
    TstringConfig Default_IGC_Name{true, "Tracks", "Default_IGC_Name", c, "xYYY"};
    TstringConfig HTML_Print_Template{true, "Tracks", "HTML_Print_Template", c, "track template 1"};
    TstringConfig Default_Polar{true, "Tracks", "Default_Polar", c, "sport2_paraglider.POL"};
    TcolorConfig Navigated_Track_Int_Color{true, "Tracks", "Navigated_Track_Int_Color", c, 0xFFFFFF};
    TcolorConfig Navigated_Track_Ext_Color{true, "Tracks", "Navigated_Track_Ext_Color", c, 0x00FF00};
    // Its 244 is one of the fields 241 to 246 in Fields_List_TrackLegChangeAlarm. That list lies
    // in the section Campos and this setting in Tracks, so a change of those fields has to be made
    // in two structs.
    TstringConfigRtng Campos_Resumen_TrackLegChangeAlarm{p, "Tracks", "Campos_Resumen_TrackLegChangeAlarm", c,
                                                         "244"};
};

// Elevation models.
struct DEM {
    TConfiguracion& c;

    TintConfig Sombreado_Todo_DEM{true, "DEM", "Sombreado_Todo_DEM", c, 1};
    TboolConfig Autorelieves_Editando{true, "DEM", "Autorelieves_Editando", c, true};
    // The key is spelt just like the member. The member can be renamed alone, but another spelling
    // in the string would name a new entry and leave the stored choice unread.
    TboolConfig Pinter_Recuadros_DEM{true, "DEM", "Pinter_Recuadros_DEM", c, true};
    TboolConfig Pintar_Grid_Todo__DEM{true, "DEM", "Pintar_Grid_Todo__DEM", c, true};
    TboolConfig Pintar_Curvas_Nivel_DEM{true, "DEM", "Pintar_Curvas_Nivel_DEM", c};
    TfloatConfig Salto_Color_Todo_DEM{true, "DEM", "Salto_Color_Todo_DEM", c};
};

// Routes and the search for them.
struct Rutas {
    TConfiguracion& c;
    ProfileConfig& p;

    TintConfig Algoritmo_Rutas{true, "Rutas", "Algoritmo_Rutas", c};
    // Starts at 30, below the 50 of Radio_Default_Balizas_Ruta. The declarations don't keep that
    // order, so code that depends on it has to compare the two values.
    TfloatConfig End_Navigation_Dist{true, "Rutas", "End_Navigation_Dist", c, 30};
    TfloatConfig Radio_Default_Balizas_Ruta{true, "Rutas", "Radio_Default_Balizas_Ruta", c, 50};
    TstringConfig Simbolo_WP_Ruta{true, "Rutas", "Simbolo_WP_Ruta", c};
    TstringConfig Simulator_Starts{true, "Rutas", "Simulator_Starts", c};
    TstringConfig Simulator_Ends{true, "Rutas", "Simulator_Ends", c};
    // Eight values in one text, as in the three settings that follow. A value is found by its
    // place, so a new default needs all eight in the same order; dropping one would shift those
    // after it.
    TintConfigRtng Algorithm_Shortest_Route{p, "Rutas", "Algorithm_Shortest_Route", c,
                                            "01,01,01,01,01,01,01,01"};
    TintConfigRtng Params_Shortest_Route{p, "Rutas", "Params_Shortest_Route", c, "28,20,23,23,28,04,07,23"};
    // The first four values are 0 and the last four 1. The closing true is an extra argument that
    // the neighbouring Rtng settings leave out, so don't carry it over when copying this line
    // without checking what the type does with it.
    TintConfigRtng Show_Route_Overview{p, "Rutas", "Show_Route_Overview", c, "0,0,0,0,1,1,1,1", true};
    TfloatConfigRtng MaxDistanceTangentArrow{p, "Rutas", "MaxDistanceTangentArrow", c,
                                             "50,50,50,50,50,50,50,50"};
};

}  // namespace catalogue
