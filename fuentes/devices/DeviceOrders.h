#pragma once

// What a device is connected for. Protocols choose speeds and instructions by it.
enum DeviceOrder : int {
    ORDER_Search = -1,
    ORDER_None = 0,
    ORDER_SendWaypoints = 1,
    ORDER_DownloadTracks = 2,
    ORDER_SendTracks = 3,
    ORDER_AskVersion = 4,
    ORDER_DownloadWaypoints = 5,
    ORDER_SendRoute = 6,
    ORDER_DownloadRoutes = 7,
    ORDER_SetComputerClock = 9,
    ORDER_SetUserName = 10,
    ORDER_EraseTracks = 11,
    ORDER_SwitchOff = 12,
    ORDER_Live = 14,
    ORDER_ConnectOnly = 15,
    ORDER_SendDate = 19,
    ORDER_DownloadTracksAgain = 20,
    ORDER_EraseWaypoints = 21,
    ORDER_EraseRoutes = 22,
    ORDER_Autodetect = 25,
};

constexpr bool DownloadsTracks(DeviceOrder order) {
    return order == ORDER_DownloadTracks || order == ORDER_DownloadTracksAgain;
}

// In the place of a track's number on the device.
enum TrackChoice : int {
    TRACK_All = -1,       // asked for: the user chooses, when the device has a list
    TRACK_ListOnly = -2,  // as an answer: he has cancelled
    TRACK_Unanswered = -33,
};

// The kinds of units that mount as disks, as SmellDriveGPS answers them.
enum UnitCode : int { UNIT_None = 0, UNIT_Garmin = 3, UNIT_Magellan = 4 };
