#pragma once
#include <memory>
#include <vector>

#include "base/TStringNomFitx.h"

class TBalizasBase;
class TElementoGPS;
class TPuertoCom;
class TRuta;
class TVolGPS;
struct TEventoGPSMonitor;

// The files of units that mount as disks. Names and extensions match in any letter case.

// The roots of the volumes that a connection may mean, the last mounted name first.
std::vector<TStringNomFitx> UnitRoots(const TPuertoCom& port);
TStringNomFitx RootOfVolume(const char* volume);  // a volume's name, or a path on it

// `relative` as it is written on the unit, or as given when it isn't there. False: it leads out of the
// folder.
bool PathOnUnit(const TStringNomFitx& folder, std::string_view relative, TStringNomFitx& path);
// ... and exists
bool FindOnUnit(const TStringNomFitx& folder, std::string_view relative, TStringNomFitx& file);
std::vector<TStringNomFitx> FilesOnUnit(const TStringNomFitx& folder, const char* extension,
                                        bool subfolders = false);

// False: the file is skipped, which the monitor notes.
bool ReadFromUnit(TElementoGPS& element, const TStringNomFitx& file, TEventoGPSMonitor& monitor);
void NoteUnreadable(const TStringNomFitx& file, TEventoGPSMonitor& monitor);
// Appends the routes of a file.
void ReadRoutesFromUnit(const TStringNomFitx& file, VectorP<TRuta>& routes, TEventoGPSMonitor& monitor);

// Write a copy under the element's name, or a free one like it, which the monitor notes; the element stays as
// it is. They throw TErrorPr.
void WriteToUnit(const TVolGPS& track, const TStringNomFitx& folder, const char* extension,
                 TEventoGPSMonitor& monitor);
void WriteToUnit(const TBalizasBase& waypoints, const TStringNomFitx& folder, const char* extension,
                 TEventoGPSMonitor& monitor);
// "rte": Magellan's
void WriteToUnit(const TRuta& route, const TStringNomFitx& folder, const char* extension,
                 TEventoGPSMonitor& monitor);
