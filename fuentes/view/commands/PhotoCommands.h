#pragma once

class TElementoGPS;
class TVisor_VarnoGPS;
class TVolGPS;

// Asks how the photo, or those of the folder, are to be placed on the track, and does it.
void PlacePhotos(TVisor_VarnoGPS& view, TVolGPS& track, TElementoGPS& photoOrFolder);

// Asks once for all changed photos of a folder, or of all open ones, and saves those that the user wants
// saved. False: they are to stay open.
bool SavePhotosOrGiveUp(TElementoGPS& folderOrAll);
