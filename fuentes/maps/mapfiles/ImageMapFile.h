#pragma once
#include "base/TStringNomFitx.h"

// In the reason why a map can't be opened, what comes after it is for the program: which file it may import,
// and why the projection isn't known.
inline constexpr char kForTheProgram[] = "\r\nmap=";

class TMapa;

// The file that tells more of an image or a vector file: "x.imp", or "x.png.imp" where that is another one's.
TStringNomFitx MapFileOf(const TStringNomFitx& file);

// For projected points of a file that other programs share: their Mercator may have other northings.
void FromUsualMercator(TMapa& map);
void ToUsualMercator(TMapa& map);

// Whether other programs have told where that picture lies.
bool HasWorldFile(const TStringNomFitx& picture);
// Makes it a map. Where no file tells the projection, numbers that can be degrees are; for others the user
// has to say it ("Import a map").
bool PlaceByWorldFile(TMapa& map, const TStringNomFitx& picture, DString& error);

// What places a picture of the map here and in other programs: a map file, a world file and the projection,
// as a ".prj" and in the form that GDAL reads.
bool SaveCalibrationOf(TMapa& map, const TStringNomFitx& picture, DString& error);
