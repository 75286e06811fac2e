#pragma once
#include <array>
#include <map>
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/positions/TRectCoord.h"

class TFicheroZKV;
class TItemXML;

// One file that a workspace lists.
struct TFitxPerfil {
    TStringNomFitx name;
    bool visible = true;
    int transparency = -1;  // a map's opacity; -1: its own
    // Of a set "trk1" is the first track, at any depth; of a folder of photos it is the path below it.
    std::vector<std::string> hiddenMembers = {};
    std::vector<std::string> removedMembers = {};       // of a folder of photos
    DString colour = {};                                // a track's and its sections': "#rrggbb #rrggbb"
    std::map<std::string, DString> memberColours = {};  // of a set's tracks, named in the same way
    bool absent = false;                                // it is listed on while its disk isn't there
    int main = 0;  // 1: the main map, or the active waypoint file; of a set: which list is that, from 1 on
    DString filter = {};  // the formula that chooses a vector map's shapes
    int place = -1;       // of maps and elevation models among each other, 0 in front; -1: as they come
};

// A workspace: which files are open, and how the view looks at them. See docs/workspaces.md.
//
// PRF is a text format that keeps neither hidden marks nor transparency; CJT and XCJT are XML, though old CJT
// files are text. Names below the workspace's folder are stored relative to it. A file that is no longer
// where it was is looked for beside the workspace. Files that are gone aren't written, unless they are
// `absent`.
class TPerfil {
public:
    using Files = std::vector<TFitxPerfil>;

    bool Abre(const TStringNomFitx& file, DString& error);
    bool GravateComo(const TStringNomFitx& file, DString& error) const;
    void TakeNewEditions();  // of maps that are gone

    Files maps;  // the one at the back first
    Files tracks, routes, elevations, sets, photos;
    Files waypoints;  // the active file first
    TFitxPerfil logBook;
    std::array<TStringNomFitx, 2> reserved;  // the text format's; nobody uses them

    bool viewValid = false;
    TRectCoord viewRect;
    TPuntoCoord eye, centre;  // both empty: the rectangle is to be fitted in
    int mode3D = 0;
    float heading = 0, tilt = 0;  // radians

    static constexpr size_t kLists = 7;
    std::array<Files*, kLists> Lists();    // all of them
    std::array<bool, kLists> hidden = {};  // a whole list is, by one tick

private:
    bool Abre_CJT(TFicheroZKV& file, DString& error);
    bool Abre_XCJT(TFicheroZKV& file, DString& error);
    bool Graba_CJT(const TStringNomFitx& file, DString& error) const;
    bool Graba_XCJT(const TStringNomFitx& file, DString& error) const;
    void Verifica_Existencia();
    void CodificaNomFitxs(const TStringNomFitx& file);
    void Revisa_Relativos(const TStringNomFitx& file);
    void CheckView();
};
