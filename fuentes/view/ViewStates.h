#pragma once

// What the mouse does in a map view, beside its tool. Scripts know these numbers too.
enum TEnumEstadoWinMapa : int {
    VIEW_Normal = 0,
    VIEW_Calibrating = 1,  // up to VIEW_CalibratingLast
    VIEW_CalibratingLast = 4,
    VIEW_MeasuringFirst = 5,   // waits for the first point
    VIEW_MeasuringSecond = 6,  // the line follows the mouse
    VIEW_ChoosingRoute = 12,
    VIEW_EditingTrack = 14,
    VIEW_EditingZones = 15,  // the frames of maps
    VIEW_EditingVectorMap = 16,
    VIEW_PlacingWaypoints = 18,  // one with each click
    VIEW_EditingRoute = 22,
    VIEW_AutoZoom = 25,
};

// The camera's `modo`.
enum ViewMode : int { MODE_Flat = 0, MODE_Tilted = 1, MODE_3D = 2 };

// The mouse tools that the view adds to those of TZoomScrolls.
enum ViewTool : int { TOOL_ElevationBrush = 4, TOOL_Identify = 8, TOOL_MiddleDrag = 9 };

// What the user's own navigation keeps the moving map from changing; see
// DesactivaTemp_ModoDesplaza_MovingMap.
enum FollowHold : int {
    HOLD_Position = 1,
    HOLD_Zoom = 2,
    HOLD_PositionAndZoom = 3,
    HOLD_Heading = 4,
    HOLD_Tilt = 8,
    HOLD_HeadingAndTilt = 12,
};

// What the view does once files have been opened.
enum EOpenFileZoomToParam : int {
    OPEN_KeepView = 0,
    OPEN_ZoomToAll = 1,
    OPEN_ZoomToFirst = 2,
    OPEN_MakeVisible = 3,  // as OPEN_ZoomToAll when one lies outside the view, or all would be small in it
};
