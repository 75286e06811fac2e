#pragma once
#include <set>

#include "document/collections/FileCollection.h"

class TVolGPS;

// A list of tracks: those of a device, or (TVecVuelos) those that the user has open.
class TCjtoVuelos : public CollectionOf<TVolGPS> {
public:
    explicit TCjtoVuelos(TElementoGPS* parent, bool = false) : CollectionOf(OBJ_TrackSet, parent) {}

    // one that it owns gets it as parent
    void Anyade_Trk(TVolGPS& track, int position = -1, bool own = true);
    int Pos_Vuelo(const TStringNomFitx& name) const { return PositionOfFile(name); }

    // Takes over what came from a GPS: keeps a signed copy of each track in the backup folder, then cuts them
    // into flights, names, trims and signs them. Unless `ok` all is dropped. `downloaded` is left empty;
    // `message` is what there is to tell the user.
    void Integra_Tracks_Descargados(bool ok, VectorP<TVolGPS>& downloaded, DString& message,
                                    TMonitorProc* monitor);
};

// When tracks came from a GPS, by their copies in the backup folder: seconds since 1970.
std::set<double> TimesOfReceptions();
