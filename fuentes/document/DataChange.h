#pragma once

// What has changed in the data, for those who show them. Other values mean the same as General.
enum EFlgaDatosModificados : int {
    DM_General = 0,
    DM_Opened = 4,       // files were opened
    DM_Replaced = 26,    // an element stands where its placeholder was
    DM_OnlyOnTop = 128,  // of a tool that is painted over the map: the data is as it was
};
