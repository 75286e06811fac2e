#pragma once

// Cards and sticks come and go in bursts of notices: the map view looks for devices once, after the last one.
struct VolumeChanges {
    bool listening = false;  // the start-up is far enough
    int notices = 0;
};
