/*
 * Gives the settings of the interface typed members, so that code uses them without spelling out
 * sections and keys. A struct receives the shared TConfiguracion, and in three of the four cases a
 * ProfileConfig as well, and its member initialisers hand these to the settings, which do the
 * actual reading and storing. Both are held by reference and must live longer than the structs.
 * Settings made with p take a default that can hold several values in one text; the rest hold one
 * value each. Everything here that passes a leading bool passes true, so it is bound to the file.
 */
#pragma once
#include "settings/ProfileSettings.h"

// Settings of windows, views and the 3D view.
//
// One struct a section of the file, one member a key; see TConfig.h. What isn't bound to the file (false)
// begins with its default at every start.
namespace catalogue {

// Main window, warnings, pages of the map, screen and battery.
struct Windows {
    // c and p have to stay above the settings and in this order. Initialisation follows the order
    // of declaration, so a setting placed before them would receive an unbound reference, and code
    // that builds the struct by braces gives the configuration first and the profiles second.
    TConfiguracion& c;
    ProfileConfig& p;

    TintConfig KeepGPSRunningHomeButton{true, "Windows", "KeepGPSRunningHomeButton", c, 1};
    TintConfig Preguntar_Idiomas_Inicio{true, "Windows", "Preguntar_Idiomas_Inicio", c, 1};
    // 0xFFFFFF is 16777215, the number with its lowest 24 bits all set. Written in decimal, or
    // replaced by a rounder number, it would lose that pattern.
    TintConfig Search_Objects{true, "Windows", "Search_Objects", c, 0xFFFFFF};
    TintConfig WindowsMaximizeMode{true, "Windows", "WindowsMaximizeMode", c, 2};
    TintConfig WindowsForcedWidth{true, "Windows", "WindowsForcedWidth", c};
    TintConfig WindowsForcedHeight{true, "Windows", "WindowsForcedHeight", c};
    // -1 for both positions sets the start value apart from 0, which is a real coordinate at the
    // edge of the screen. On a desktop with several monitors negative coordinates can occur too,
    // so a test for less than 0 is broader than a test for -1.
    TintConfig WindowsForcedPosX{true, "Windows", "WindowsForcedPosX", c, -1};
    TintConfig WindowsForcedPosY{true, "Windows", "WindowsForcedPosY", c, -1};
    TintConfig UIWindowsWidth{true, "Windows", "UIWindowsWidth", c};
    TintConfig UIWindowsHeight{true, "Windows", "UIWindowsHeight", c};
    TintConfig WindowsForcedVirtualKeyboard{true, "Windows", "WindowsForcedVirtualKeyboard", c};
    TintConfig Last_Open_Format{true, "Windows", "Last_Open_Format", c, 2};
    TintConfig Vision_Nocturna{true, "Windows", "Vision_Nocturna", c};
    TintConfig Vision_Nocturna__Auto{true, "Windows", "Vision_Nocturna__Auto", c};
    TintConfig UIKeyboardlayout{true, "Windows", "UIKeyboardlayout", c, 1};
    TintConfig UIPageMapNextManuobreAction{true, "Windows", "UIPageMapNextManuobreAction", c};
    TintConfig UIPageMapDataBarBehaviour{true, "Windows", "UIPageMapDataBarBehaviour", c};
    TintConfig UIBrightness{true, "Windows", "UIBrightness", c, 1};
    TintConfig UIInfoNextMaxLines{true, "Windows", "UIInfoNextMaxLines", c, 3};
    TintConfig UIPagePolivalentDataIndex{true, "Windows", "UIPagePolivalentDataIndex", c};
    TintConfig UIMouseUpTolerance{true, "Windows", "UIMouseUpTolerance", c, 10};
    // 1200 ms is 1.2 seconds, well above the 250 of UITicksDoubleClick. Bringing the two close
    // together would leave little time to tell a long press from the pause between two clicks.
    TintConfig UIDelayMsBeforeShowContextMenu{true, "Windows", "UIDelayMsBeforeShowContextMenu", c, 1200};
    TintConfig UITicksDoubleClick{true, "Windows", "UITicksDoubleClick", c, 250};
    TintConfig ScreenSaveBatsTimer{true, "Windows", "ScreenSaveBatsTimer", c, 60};
    TintConfig BacklightSaveBatsTimer{true, "Windows", "BacklightSaveBatsTimer", c, 60};
    TintConfig BatteryMaxTemperature{true, "Windows", "BatteryMaxTemperature", c, 60};
    TintConfig BatteryPackType{true, "Windows", "BatteryPackType", c, 2};
    TboolConfig Ver_Hints_Mapa{true, "Windows", "Ver_Hints_Mapa", c, true};
    TboolConfig Mostrar_Aviso_Comm{true, "Windows", "Mostrar_Aviso_Comm", c, true};
    TboolConfig Mostrar_Aviso_Cerrar{true, "Windows", "Mostrar_Aviso_Cerrar", c, true};
    TboolConfig Show_Warning{true, "Windows", "Show_Warning", c, true};
    TboolConfig Beep_on_Clicks{true, "Windows", "Beep_on_Clicks", c, true};
    TboolConfig Mostras_Aviso_Giros3D_2{true, "Windows", "Mostras_Aviso_Giros3D_2", c, true};
    TboolConfig Mostras_Aviso_Simulador_3D{true, "Windows", "Mostras_Aviso_Simulador_3D", c, true};
    TboolConfig Mostrar_Aviso_FullScreen{true, "Windows", "Mostrar_Aviso_FullScreen", c, true};
    TboolConfig Mostrar_Aviso_Importar_Mapas{true, "Windows", "Mostrar_Aviso_Importar_Mapas", c, true};
    TboolConfig Mostrar_Aviso_Rutas_Cntr{true, "Windows", "Mostrar_Aviso_Rutas_Cntr", c, true};
    TboolConfig Mostrar_Aviso_Tracks_Cntr{true, "Windows", "Mostrar_Aviso_Tracks_Cntr", c, true};
    TboolConfig Verify_Keys_Config{true, "Windows", "Verify_Keys_Config", c, true};
    TboolConfig Animated_Zooms{true, "Windows", "Animated_Zooms", c, true};
    TboolConfig Preview_Open{true, "Windows", "Preview_Open", c, true};
    TboolConfig Print_Using__Raster{true, "Windows", "Print_Using__Raster", c, true};
    TboolConfig AutoRotate_Screen{true, "Windows", "AutoRotate_Screen", c, true};
    TboolConfig Cargar_Ultimos_Objetos{true, "Windows", "Cargar_Ultimos_Objetos", c, true};
    TboolConfig Cargar_Mapa_Unico{true, "Windows", "Cargar_Mapa_Unico", c};
    TboolConfig UIKeyboardCopyPasteButtons{true, "Windows", "UIKeyboardCopyPasteButtons", c};
    TboolConfig UIPageMenuHideExitButton{true, "Windows", "UIPageMenuHideExitButton", c};
    TboolConfig UIPageMapHideMenuButton{true, "Windows", "UIPageMapHideMenuButton", c};
    TboolConfig UIPageMapHideToolbar{true, "Windows", "UIPageMapHideToolbar", c};
    TboolConfig UIPageMapDisableShowPageStatus{true, "Windows", "UIPageMapDisableShowPageStatus", c};
    // The key repeats the member's name in full. It is a string, so the compiler can't notice if a
    // rename changes one and not the other; the same holds for the other long names below.
    TboolConfig UIPageMapNextManuobreAndInfoNextAlwaysVisible{
        true, "Windows", "UIPageMapNextManuobreAndInfoNextAlwaysVisible", c};
    TboolConfig UIPageMapHideZoomButtons{true, "Windows", "UIPageMapHideZoomButtons", c};
    TboolConfig UIPageMapHideAttachmentButtons{true, "Windows", "UIPageMapHideAttachmentButtons", c};
    TboolConfig UIPageMapFullScreen{true, "Windows", "UIPageMapFullScreen", c};
    TboolConfig UIPageMapCanShowContextMenu{true, "Windows", "UIPageMapCanShowContextMenu", c, true};
    TboolConfig UIElementCanShowContextMenu{true, "Windows", "UIElementCanShowContextMenu", c, true};
    TboolConfig UIPageStatusHideTrackLogButtons{true, "Windows", "UIPageStatusHideTrackLogButtons", c};
    TboolConfig UIPageArbolDeDatosTracksShowFilterByCategory{
        true, "Windows", "UIPageArbolDeDatosTracksShowFilterByCategory", c};
    TboolConfig UIPageMapReplaceInfoCurrentCompassByCurrentFileName{
        true, "Windows", "UIPageMapReplaceInfoCurrentCompassByCurrentFileName", c};
    TboolConfig UIPagesOpenGL{true, "Windows", "UIPagesOpenGL", c, true};
    TboolConfig UIPageToolbarInferior{true, "Windows", "UIPageToolbarInferior", c};
    TboolConfig UIPageSatellitesUseSN{true, "Windows", "UIPageSatellitesUseSN", c};
    TboolConfig UIPageMapBigSpeedIcon{true, "Windows", "UIPageMapBigSpeedIcon", c};
    TboolConfig UIDebugMouseDown{true, "Windows", "UIDebugMouseDown", c};
    TboolConfig UIMouseDblClickZoom{true, "Windows", "UIMouseDblClickZoom", c, true};
    TboolConfig UITransitionsEnabled{true, "Windows", "UITransitionsEnabled", c, true};
    TboolConfig UIShowPagePreview{true, "Windows", "UIShowPagePreview", c, true};
    TboolConfig LightOnIfPlugged{true, "Windows", "LightOnIfPlugged", c, true};
    TboolConfig LightOnIfCarOnRoad{true, "Windows", "LightOnIfCarOnRoad", c};
    TboolConfig BatteryManagementON{true, "Windows", "BatteryManagementON", c};
    TfloatConfig WindowsScale3{true, "Windows", "WindowsScale3", c};
    // A factor of 1 leaves sizes unchanged. WindowsScale3 just above has a key of its own and
    // passes no default, so don't assume that both begin at 1.
    TfloatConfig UIWindowsScale{true, "Windows", "UIWindowsScale", c, 1};
    // Names a file without its folder. If the skin is renamed on disk this default has to follow,
    // while a user's stored choice keeps the old name.
    TstringConfig UISkin_Name{true, "Windows", "UISkin_Name", c, "tolvane.vskin"};
    // The bar is part of this ordinary text: the setting is a TstringConfig, bound with true and
    // not with p. UITheme below also uses bars, but there they stand between eight values.
    TstringConfig UIPageMapView{true, "Windows", "UIPageMapView", c, "1|1"};
    TstringConfig UIPageArbolDeDatosFilter{true, "Windows", "UIPageArbolDeDatosFilter", c};
    TstringConfig UIWindowBounds{true, "Windows", "UIWindowBounds", c};
    // The two string literals are joined into one before the setting receives them, giving four
    // steps separated by commas. The comma at the end of the first literal is needed: without it
    // the second and third steps would fuse into stepShowPageIdioma:firststepNavigateTo:previous.
    // Some steps carry an argument after a colon, so a reader should split at the commas first and
    // at the colon second.
    TstringConfig UIPageInitialSteps3{true, "Windows", "UIPageInitialSteps3", c,
                                      "stepShowContinueOrNewNavigation,stepShowPageIdioma:first,"
                                      "stepNavigateTo:previous,stepLoginMyDruvel"};
    // Holds eight values in one text, told apart by their place. The Rtng settings of this struct
    // keep to the same eight places, so adding or removing a place means editing each of their
    // defaults.
    TintConfigRtng Hint_Mode_Enabled{p, "Windows", "Hint_Mode_Enabled", c, "1,1,1,1,1,1,1,1"};
    TintConfigRtng Hint_Mode_Standard{p, "Windows", "Hint_Mode_Standard", c, "1,1,1,1,1,1,1,1"};
    // Only the fourth value is 1. Hint_Mode_Bearing has the same pattern, while Hint_Mode_Altitude
    // has 0 in that place and UITheme has highcontrast, so the fourth place differs from its
    // neighbours in several settings. Reordering the values of one setting alone would break this
    // match.
    TintConfigRtng Hint_Mode_Coordinates{p, "Windows", "Hint_Mode_Coordinates", c, "0,0,0,1,0,0,0,0"};
    TintConfigRtng Hint_Mode_Bearing{p, "Windows", "Hint_Mode_Bearing", c, "0,0,0,1,0,0,0,0"};
    TintConfigRtng Hint_Mode_Distance{p, "Windows", "Hint_Mode_Distance", c, "1,1,1,1,1,1,1,1"};
    TintConfigRtng Hint_Mode_Altitude{p, "Windows", "Hint_Mode_Altitude", c, "1,1,1,0,1,1,0,0"};
    // The closing true, also found in WindowsMenus but not in the Hint_Mode settings above, is an
    // extra argument of the type. Choose deliberately whether a new setting needs it instead of
    // copying whichever line is nearest.
    TintConfigRtng WindowsScreenRotation{p, "Windows", "WindowsScreenRotation", c, "0,0,0,0,0,0,0,0", true};
    TintConfigRtng WindowsMenus{p, "Windows", "WindowsMenus", c, "0,0,0,0,0,0,0,0", true};
    // Eight theme names joined by bars, where the numeric settings use commas: green three times,
    // highcontrast once, gray four times. A comma here would become part of a name instead of
    // dividing two.
    TstringConfigRtng UITheme{p, "Windows", "UITheme", c,
                              "green|green|green|highcontrast|gray|gray|gray|gray"};
};

// Panels, zoom, sound volumes and brightness.
struct Vistas {
    TConfiguracion& c;
    ProfileConfig& p;

    TintConfig Animations_Tree{true, "Vistas", "Animations_Tree", c, 1};
    // Starts at 600, 400. Here X is declared before Y, but the magnifier that follows has Y first,
    // with 300, 600 as its start. Mind the order when copying one pair to the other.
    TintConfig Pos_X_Mapa_Miniatura{true, "Vistas", "Pos_X_Mapa_Miniatura", c, 600};
    TintConfig Pos_Y_Mapa_Miniatura{true, "Vistas", "Pos_Y_Mapa_Miniatura", c, 400};
    TintConfig Pos_Y_Lupa{true, "Vistas", "Pos_Y_Lupa", c, 600};
    TintConfig Pos_X_Lupa{true, "Vistas", "Pos_X_Lupa", c, 300};
    TintConfig Friction_Inertial_Panning{true, "Vistas", "Friction_Inertial_Panning", c, 12};
    // Four volumes with separate keys and defaults: 70, 100, 100 and 75. Muting has its own
    // switch, Volumen_Mute, so silence doesn't require setting these to 0, and the former levels
    // can remain stored.
    TintConfig Volumen{true, "Vistas", "Volumen", c, 70};
    TintConfig Volumen_Voces{true, "Vistas", "Volumen_Voces", c, 100};
    TintConfig Volumen_Alarmas{true, "Vistas", "Volumen_Alarmas", c, 100};
    TintConfig Volumen_Clicks{true, "Vistas", "Volumen_Clicks", c, 75};
    TintConfig BCCorona_Audio_Sleep{true, "Vistas", "BCCorona_Audio_Sleep", c, 700};
    // Day and night levels are kept apart, 100 and 25, so that a change made at night need not
    // overwrite the day's level. BrightnessAuto is a third entry and holds no level itself.
    TintConfig Brightness{true, "Vistas", "Brightness", c, 100};
    TintConfig BrightnessNight{true, "Vistas", "BrightnessNight", c, 25};
    // -1 lies outside the numbers that a list counted from 0 can give, so it has to be tested for
    // before use as an index. BluetoothEnabled is stored separately: a device number alone doesn't
    // say that Bluetooth is on.
    TintConfig Bluetooth_Device_A2DP{true, "Vistas", "Bluetooth_Device_A2DP", c, -1};
    TboolConfig PlayElemContenedor{true, "Vistas", "PlayElemContenedor", c};
    TboolConfig Ver_Vista_Lupa{true, "Vistas", "Ver_Vista_Lupa", c};
    TboolConfig View_Tree{true, "Vistas", "View_Tree", c, true};
    TboolConfig Tree_Open_Branched{true, "Vistas", "Tree_Open_Branched", c};
    TboolConfig Ver_Mapa_Miniatura{true, "Vistas", "Ver_Mapa_Miniatura", c};
    TboolConfig Dock_Miniature{true, "Vistas", "Dock_Miniature", c};
    TboolConfig View_Old_Buttons{true, "Vistas", "View_Old_Buttons", c, true};
    TboolConfig Centrar_Mapas{true, "Vistas", "Centrar_Mapas", c, true};
    TboolConfig Centrar_Relieves{true, "Vistas", "Centrar_Relieves", c};
    TboolConfig Centrar_Tracks{true, "Vistas", "Centrar_Tracks", c, true};
    TboolConfig Centrar_Waypoints{true, "Vistas", "Centrar_Waypoints", c, true};
    TboolConfig View_Scrolls{true, "Vistas", "View_Scrolls", c, true};
    TboolConfig Use_Cursor_Arrows{true, "Vistas", "Use_Cursor_Arrows", c, true};
    TboolConfig Continuous_Zoom{true, "Vistas", "Continuous_Zoom", c, true};
    TboolConfig Use_Inertial_Panning_p2{true, "Vistas", "Use_Inertial_Panning_p2", c};
    TboolConfig Smooth_Camera_Pannings{true, "Vistas", "Smooth_Camera_Pannings", c, true};
    TboolConfig Can_Close_Web_Frame{true, "Vistas", "Can_Close_Web_Frame", c, true};
    TboolConfig Volumen_Mute{true, "Vistas", "Volumen_Mute", c};
    TboolConfig Volumen_Hardware{true, "Vistas", "Volumen_Hardware", c};
    TboolConfig BrightnessAuto{true, "Vistas", "BrightnessAuto", c};
    TboolConfig BluetoothEnabled{true, "Vistas", "BluetoothEnabled", c};
    // The smaller number is the limit for zooming out: 0.00002 against 50 for zooming in, a span
    // of 2,500,000 to 1. Max_Zoom_Out must stay above 0 if scales are multiplied or divided, and
    // below Max_Zoom_In, or no scale would satisfy both limits.
    TfloatConfig Max_Zoom_Out{true, "Vistas", "Max_Zoom_Out", c, 0.00002};
    TfloatConfig Max_Zoom_In{true, "Vistas", "Max_Zoom_In", c, 50};
    // Negative by default, so code that uses it as a factor turns the sign of what it multiplies.
    // Taking the absolute value would lose that.
    TfloatConfig Wheel_Scale{true, "Vistas", "Wheel_Scale", c, -1};
    TintConfigRtng Preferred_3Dmode{p, "Vistas", "Preferred_3Dmode", c, "0,0,0,0,0,0,0,0", true};
    TintConfigRtng Map_Scale_Roler{p, "Vistas", "Map_Scale_Roler", c, "1,1,1,1,1,1,1,1", true};
};

// The 3D view.
struct _3D {
    // The section is called 3D, but a C++ name can't begin with a digit, hence the underscore in
    // front of the struct. Such names are reserved in the global namespace, which makes it
    // important that this one stays inside catalogue.
    TConfiguracion& c;
    ProfileConfig& p;

    // Here the member and the key differ: the key is 3DRenderMode and the underscore exists only
    // in C++. Copying the member's name into the string would address another entry, and the
    // stored mode would not be read.
    TintConfig _3DRenderMode{true, "3D", "3DRenderMode", c};
    TintConfig RasterizationMode{true, "3D", "RasterizationMode", c};
    TintConfig MaxBuildingsToDraw{true, "3D", "MaxBuildingsToDraw", c, 200};
    // With 200 buildings, 20000 faces leave an average of 100 for each. Raising the number of
    // buildings to 400 alone would halve that average to 50, so weigh the two limits together.
    TintConfig MaxBuildingFacesToDraw{true, "3D", "MaxBuildingFacesToDraw", c, 20000};
    TintConfig MaxTilesDrawing3D{true, "3D", "MaxTilesDrawing3D", c};
    TintConfig ForceDrawDEM_3D{true, "3D", "ForceDrawDEM_3D", c};
    TintConfig BottomAltitude3D{true, "3D", "BottomAltitude3D", c};
    TintConfig MultiResolution3DLevels{true, "3D", "MultiResolution3DLevels", c, 2};
    TintConfig MultiResolution3DProp{true, "3D", "MultiResolution3DProp", c, 2};
    TintConfig Mode3Dbutton3{true, "3D", "Mode3Dbutton3", c, 2};
    TintConfig Tipo_Fondo_3D{true, "3D", "Tipo_Fondo_3D", c};
    TintConfig Modo_Pintar_Track_Suelo_3D{true, "3D", "Modo_Pintar_Track_Suelo_3D", c};
    TintConfig Resolution_Full_Screen2{true, "3D", "Resolution_Full_Screen2", c};
    TintConfig Bits_Full_Screen2{true, "3D", "Bits_Full_Screen2", c, 1};
    TintConfig ModoSimulador3D{true, "3D", "ModoSimulador3D", c, 1};
    TboolConfig Usar_Texturas_24{true, "3D", "Usar_Texturas_24", c, true};
    TboolConfig DrawBuildingTexture{true, "3D", "DrawBuildingTexture", c, true};
    TboolConfig MultithreadTextureLoads{true, "3D", "MultithreadTextureLoads", c};
    TboolConfig Buildings_Usar_Suelo_para_Techo{true, "3D", "Buildings_Usar_Suelo_para_Techo", c, true};
    TboolConfig Space_3D_Enabled{true, "3D", "Space_3D_Enabled", c};
    TboolConfig See_3d_Thermals{true, "3D", "See_3d_Thermals", c};
    TboolConfig See_3d_Distances{true, "3D", "See_3d_Distances", c};
    TboolConfig Autoload_3D_Map{true, "3D", "Autoload_3D_Map", c, true};
    TboolConfig Vario_Beep_in_3D{true, "3D", "Vario_Beep_in_3D", c};
    TboolConfig TransparentThermals{true, "3D", "TransparentThermals", c};
    TboolConfig Draw_Compass_3D{true, "3D", "Draw_Compass_3D", c, true};
    TboolConfig Draw_Graphs_3D{true, "3D", "Draw_Graphs_3D", c};
    TfloatConfig Z_Proportion{true, "3D", "Z_Proportion", c, 1};
    // Starts at -1, so code that takes a size or a divisor from it needs a case for values below
    // 0.
    TfloatConfig RasterQuality3D{true, "3D", "RasterQuality3D", c, -1};
    // A height may be negative here, and the default is: -20 lies below zero level. A lower limit
    // of 0 would therefore move the base plate.
    TfloatConfig Altura_Placa_Base_3D{true, "3D", "Altura_Placa_Base_3D", c, -20};
    TfloatConfig Minimum_Altitide_MovingMap{true, "3D", "Minimum_Altitide_MovingMap", c, 5};
    TfloatConfig Escala_Objetos3D{true, "3D", "Escala_Objetos3D", c, 2};
    TfloatConfig Density_3D_Fog{true, "3D", "Density_3D_Fog", c, 0.5};
    // Half of the horizontal increment, 0.002 against 0.004. Both are increments, so the speed of
    // turning also depends on how often they are applied.
    TfloatConfig Continuous_Vert_Turn_Incr{true, "3D", "Continuous_Vert_Turn_Incr", c, 0.002};
    TfloatConfig Continuous_Horiz_Turn_Incr{true, "3D", "Continuous_Horiz_Turn_Incr", c, 0.004};
    TfloatConfig Incre_Desplazar_Continuo{true, "3D", "Incre_Desplazar_Continuo", c, 1};
    // The upper limit is declared before the lower one: 5000 here, 50 in Muelle_Distancia_Min.
    // Each is stored by itself, so a writer has to keep the minimum at or below the maximum.
    TfloatConfig Muelle_Distancia_Max{true, "3D", "Muelle_Distancia_Max", c, 5000};
    TfloatConfig Muelle_Distancia_Min{true, "3D", "Muelle_Distancia_Min", c, 50};
    TfloatConfig VelocidadViento{true, "3D", "VelocidadViento", c};
    TfloatConfig RumboViento{true, "3D", "RumboViento", c};
    TstringConfig Dibujo_Fondo_3D{true, "3D", "Dibujo_Fondo_3D", c};
    TstringConfig Logo_3D_Name{true, "3D", "Logo_3D_Name", c};
    TstringConfig Globe_3D_Map{true, "3D", "Globe_3D_Map", c};
    TcolorConfig Color_Degradado_Arriba4{true, "3D", "Color_Degradado_Arriba4", c, 0x963232};
    TcolorConfig Color_Degradado_Abajo4{true, "3D", "Color_Degradado_Abajo4", c, 0xFFCC99};
    // Shares its default 0x00B4B4 with Ocean_Color but not its key. Changing the surface leaves
    // the ocean as it was, and a new common default has to be entered on both lines.
    TcolorConfig Surface_3D_Color{true, "3D", "Surface_3D_Color", c, 0x00B4B4};
    TcolorConfig Ocean_Color{true, "3D", "Ocean_Color", c, 0x00B4B4};
    // Shading, Use_3D_Fog and Fov_Perspective_Angle pass the closing true and repeat one value in
    // all eight places. The repetition still matters: a place is changed by editing its own value,
    // not by shortening the text to one number.
    TintConfigRtng Shading{p, "3D", "Shading", c, "1,1,1,1,1,1,1,1", true};
    TintConfigRtng Use_3D_Fog{p, "3D", "Use_3D_Fog", c, "1,1,1,1,1,1,1,1", true};
    TfloatConfigRtng Fov_Perspective_Angle{p,   "3D", "Fov_Perspective_Angle", c, "60,60,60,60,60,60,60,60",
                                           true};
};

// Its lights; angles in degrees.
struct _3Dlights {
    // The one struct of this header without p, so it is built as _3Dlights{config}. A setting of
    // an Rtng type would need p declared right after c, and every place that builds the struct
    // would have to pass it.
    TConfiguracion& c;

    TboolConfig Usar_Sol_3D{true, "3Dlights", "Usar_Sol_3D", c, true};
    TfloatConfig Angulo_Horiz_Solar_3D{true, "3Dlights", "Angulo_Horiz_Solar_3D", c};
    // The sun starts 45 degrees up. The other three angles pass no default and take that of
    // TfloatConfig. Convert to radians before calling the standard sine and cosine: 45 degrees is
    // about 0.785.
    TfloatConfig Angulo_Vert_Solar_3D{true, "3Dlights", "Angulo_Vert_Solar_3D", c, 45};
    TfloatConfig Angulo_Horiz_Luz_3D{true, "3Dlights", "Angulo_Horiz_Luz_3D", c};
    TfloatConfig Angulo_Vert_Luz_3D{true, "3Dlights", "Angulo_Vert_Luz_3D", c};
    TfloatConfig Proporcion_Ambient_Luz3D{true, "3Dlights", "Proporcion_Ambient_Luz3D", c, 0.2};
    // The default 1.2 lies above 1, so this proportion must not be limited to the range 0 to 1 on
    // input. Together with the ambient 0.2 it makes 1.4, and a sum used as a colour intensity
    // needs limiting after the addition.
    TfloatConfig Proporcion_Luz_Maxima3D{true, "3Dlights", "Proporcion_Luz_Maxima3D", c, 1.2};
};

}  // namespace catalogue
