#pragma once

class TElementoGPS;

// Asks once for all changed photos of a folder, or of all open ones, and saves those that the user wants
// saved. False: they are to stay open.
bool SavePhotosOrGiveUp(TElementoGPS& folderOrAll);
