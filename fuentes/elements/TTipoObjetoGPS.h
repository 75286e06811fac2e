#pragma once

// The kind of an element. The numbers stand in stored files and never change.
//
// Kinds marked "file" belong to no element: they only say what a file name promises.
enum TTipoObjetoGPS : int {
    OBJ_None = -1,  // no kind, or all kinds; an element stores it as OBJ_Other
    OBJ_Track = 0,
    OBJ_Route = 1,
    OBJ_Waypoint = 2,
    OBJ_WaypointFile = 3,    // waypoint file
    OBJ_ElevationModel = 6,  // elevation model shown as a map
    OBJ_Polyline = 7,
    OBJ_Map = 8,
    OBJ_PolylineSet = 9,
    OBJ_MapZone = 10,
    OBJ_Mobile = 12,  // mobile of the moving map
    OBJ_Polar = 13,
    OBJ_LogBook = 14,
    OBJ_TextFile = 15,      // file: text or web page
    OBJ_TrackSection = 17,  // section of a track
    OBJ_Layer = 18,         // vector layer
    OBJ_Workspace = 19,     // file: workspace
    OBJ_VectorMap = 20,
    OBJ_IndexedMap = 21,  // map or elevation model of the map index
    OBJ_Simulator3D = 22,
    OBJ_Dem = 23,   // elevation model
    OBJ_View = 24,  // the map view's controller
    OBJ_MapSet = 25,
    OBJ_TrackSet = 26,
    OBJ_WaypointSet = 27,
    OBJ_RouteSet = 28,
    OBJ_ElevationModelSet = 29,
    OBJ_Fleet = 30,
    OBJ_LayerList = 31,  // list of vector layers
    OBJ_Shape = 32,      // attributes of a shape
    OBJ_TrackPoint = 33,
    OBJ_PhotoSet = 34,
    OBJ_PhotoFolder = 35,  // photo folder
    OBJ_Photo = 36,
    OBJ_Video = 37,          // file
    OBJ_LogBookDate = 40,    // year or month of the log book
    OBJ_LogBookFlight = 41,  // flight of the log book
    OBJ_Devices = 42,
    OBJ_Device = 43,    // storage element: device or folder
    OBJ_Object3D = 45,  // file
    OBJ_Rds = 46,       // file
    OBJ_ImportScheme = 47,
    OBJ_Attachments = 48,  // the attachments of an element
    OBJ_Exchange = 49,     // file that may hold elements of any kind: GPX, KML, KMZ
    OBJ_LibraryIcon = 50,
    OBJ_Multiple = 51,    // several selected elements
    OBJ_DataFolder = 53,  // data folder
    OBJ_Tile = 54,
    OBJ_Script = 58,      // file
    OBJ_ElementSet = 59,  // element set
    OBJ_Address = 60,
    OBJ_MapCreation = 62,  // file: map-creation script
    OBJ_Quality = 63,      // file
    OBJ_ListElement = 64,
    OBJ_Sound = 65,  // file
    OBJ_Friends = 67,
    OBJ_Friend = 68,
    OBJ_FriendMessage = 69,
    OBJ_FriendChat = 70,
    OBJ_FixSpeedcam = 71,  // speed-camera file on a device
    OBJ_Remote = 72,
    OBJ_AttachedFile = 73,  // attached file
    OBJ_Options = 74,       // options page
    OBJ_TileList = 76,
    OBJ_Navigation_Preview = 77,
    OBJ_Account = 78,  // online account
    OBJ_Other = 255,   // placeholders and internal elements
};
