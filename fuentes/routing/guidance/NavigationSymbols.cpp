/*
 * Translates the instruction codes of waypoints into names of picture and sound entries, and reads
 * the pictures back to tell turns from stops. Both directions lean on the table kFiles, so a new
 * code needs a row there to be drawn, spoken or recognised, unless it is a numbered exit. The
 * picture archive suits day or night and the voice pack suits the language; both are chosen anew
 * at each lookup, so a changed setting counts from the next one. Functions that fill a list append
 * paths in the order of playing, without extracting.
 */
#include "routing/guidance/NavigationSymbols.h"

#include <array>

#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "routing/search/TArbolCamino2.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizasBase.h"

namespace {

struct SymbolFiles {
    int symbol;
    // Null where an instruction is only spoken, as with NAV_Then; IsTurn has to skip such rows.
    const char* picture;
    // Null where nothing is said. Set_Voice_Sound_Path adds the ".mp3".
    const char* words = nullptr;
};

// Those of numbered exits are put together.
constexpr SymbolFiles kFiles[] = {{NAV_Straight, "strait", "straight"},
                                  {NAV_TurnRound, "turn_round", "takethe"},
                                  {NAV_BearRight, "right_light", "bearright"},
                                  {NAV_TurnRight, "right", "turnright"},
                                  {NAV_SharpRight, "right_strong", "turnright"},
                                  {NAV_RightLane, "right_lane", "lnright"},
                                  {NAV_BearLeft, "left_light", "bearleft"},
                                  {NAV_TurnLeft, "left", "turnleft"},
                                  {NAV_SharpLeft, "left_strong", "turnleft"},
                                  {NAV_LeftLane, "left_lane", "lnright"},
                                  {NAV_Start, "start"},
                                  {NAV_End, "end", "arrive"},
                                  {NAV_RoundaboutStraight, "Roundpoint_straight"},
                                  {NAV_RoundaboutRight, "Roundpoint_right"},
                                  {NAV_RoundaboutLeft, "Roundpoint_left"},
                                  {NAV_RoundaboutUTurn, "Roundpoint_Uturn"},
                                  {NAV_LeftRoundaboutStraight, "Roundpoint_straight_L"},
                                  {NAV_LeftRoundaboutRight, "Roundpoint_right_L"},
                                  {NAV_LeftRoundaboutLeft, "Roundpoint_left_L"},
                                  {NAV_LeftRoundaboutUTurn, "Roundpoint_Uturn_L"},
                                  {NAV_Then, nullptr, "then"},
                                  {NAV_EnterHighway, "enter_hw_right", "mwenter"},
                                  {NAV_HighwayExitRight, "right_hw_exit", "mwexitright"},
                                  {NAV_HighwayExitLeft, "left_hw_exit", "mwexitleft"},
                                  {NAV_KeepRight, "follow_hw_right", "bearright"},
                                  {NAV_KeepLeft, "follow_hw_left", "bearleft"},
                                  {NAV_NowOnRoad, "now_onroad", "onroad"},
                                  {NAV_NowOffRoad, "now_offroad", "offroad"},
                                  {NAV_ContinueRight, "continue_derecha"},
                                  {NAV_ContinueLeft, "continue_izquierda"},
                                  {NAV_StayInLeftLane, "permanezca_carril_izquierdo"},
                                  {NAV_StayInRightLane, "permanezca_carril_derecho"},
                                  {NAV_FirstRight, "tome_primera_derecha"},
                                  {NAV_SecondRight, "tome_segunda_derecha"},
                                  {NAV_ThirdRight, "tome_tercera_derecha"},
                                  {NAV_FirstLeft, "tome_primera_izquierda"},
                                  {NAV_SecondLeft, "tome_segunda_izquierda"},
                                  {NAV_ThirdLeft, "tome_tercera_izquierda"},
                                  {NAV_ExitLeft, "tome_salida_izquierda"},
                                  {NAV_ExitRight, "tome_salida_derecha"},
                                  {NAV_Ferry, "tome_coja_ferry"},
                                  {NAV_WaypointReached, "waypoint_default", "arrivalwpt"},
                                  {NAV_SecondLeftRoundabout, "Roundpoint2_L"}};

// "": it has none.
DString NameOf(int symbol, const char* SymbolFiles::*kind) {
    // The exit number is the distance from the first code of its range, plus one: 507 counts from
    // 505 and gives "Roundpoint_3" or "rbexit3". Both ranges share these names, so the left one is
    // tested just to find the first code.
    if (EsSimboloEntraRotonda(symbol, false))
        return DString(kind == &SymbolFiles::picture ? "Roundpoint_" : "rbexit")
               << symbol -
                      (EsSimboloEntraRotonda(symbol, true) ? NAV_LeftRoundaboutExit1 : NAV_RoundaboutExit1) +
                      1;
    // An unknown code and a row with a null name both end as an empty string, which callers test
    // with strlen().
    const SymbolFiles* row = std::ranges::find(kFiles, symbol, &SymbolFiles::symbol);
    return row != std::end(kFiles) && row->*kind ? row->*kind : "";
}

// An archive in the configured icon folder goes before the shipped one, but only if that folder is
// an absolute path and holds the file. `own << name` appends in place, so `own` is already the
// archive's full path when it is returned.
TStringNomFitx PictureArchive() {
    const char* name = Config->Windows.Vision_Nocturna ? "navigation_night.zip" : "navigation.zip";
    TStringNomFitx own = Config->Directorios.IconosBalizas_Tot_2.d_str(), shipped = name;
    own.Set_Final_Slash();
    shipped.Set_Path_ExeD("symbols");
    return own.Path_Absoluto() && TFitxUtils::Verifica_Existencia_Archivo(own << name) ? own : shipped;
}

// A voice or a language without a pack falls back on the first voice, and on English.
TStringNomFitx VoicePack() {
    // For voice 3 the order is: the language with 3, the language with 1, "en" with 3, "en" with
    // 1. When none exists, the last name tried is returned all the same, so a result is no proof
    // that the pack is there.
    TStringNomFitx pack;
    for (const char* language : {TIdiomaDef::NomCurtIdioma2(), "en"})
        for (const int voice : {int(Config->General.voice), 1}) {
            pack = DString(language) << voice << ".tar";
            pack.Set_Path_ExeD("symbols/sounds/store");
            if (TFitxUtils::Verifica_Existencia_Archivo(pack)) return pack;
        }
    return pack;
}

void Say(const char* name, VectorS<TStringNomFitx>& files) {
    TStringNomFitx file;
    Set_Voice_Sound_Path(name, file, false);
    files.Anyade(file);
}

}  // namespace

// The ranges are 505 to 512 and 551 to 558. The entry codes 501 and 550 lie outside them, as they
// carry no exit number.
bool EsSimboloEntraRotonda(int symbol, bool onlyLeft) {
    const auto from = [&](int first) { return symbol >= first && symbol < first + kMostRoundaboutExits; };
    return from(NAV_LeftRoundaboutExit1) || (!onlyLeft && from(NAV_RoundaboutExit1));
}

// ---- Pictures

bool GetNavigateSymbol(int symbol, TStringNomFitx& file) {
    const DString name = NameOf(symbol, &SymbolFiles::picture);
    if (name.strlen()) file = DString(PictureArchive()) << "/" << name;
    return name.strlen();
}

void SetNavigationSymbolWpt(TBaliza& waypoint) {
    TStringNomFitx picture, overlay;
    // Both pictures are looked up before either is set, so a code without a picture leaves the
    // waypoint as it was. With a SubCodigo of 0 the overlay becomes empty, which removes an
    // earlier one.
    if (!GetNavigateSymbol(waypoint.Codigo, picture) ||
        (waypoint.SubCodigo && !GetNavigateSymbol(waypoint.SubCodigo, overlay)))
        return;
    waypoint.SetSubString(TBaliza::Overlay, overlay);
    waypoint.SetSubString(TBaliza::Symbol, picture);
}

// GPX files hold only the name of a picture.
bool IsTurn(const TBaliza& waypoint) {
    const std::string_view picture = waypoint.GetSubString(TBaliza::Symbol);
    // Without a separator find_last_of gives npos, and adding one wraps it to 0: the whole text is
    // then the name and the archive stays empty.
    const size_t start = picture.find_last_of("/\\") + 1;
    const std::string_view name = picture.substr(start), archive = picture.substr(0, start ? start - 1 : 0);
    // With a path the archive alone decides, whatever the entry. A bare name must be in the table
    // or begin like the roundabout pictures, whose numbered ones have no row.
    return start
               ? archive.ends_with("navigation.zip") || archive.ends_with("navigation_night.zip")
               : name.starts_with("Roundpoint_") || std::ranges::any_of(kFiles, [&](const SymbolFiles& row) {
                     return row.picture && row.picture == name;
                 });
}

int StopFrom(const TBalizasBase& route, int index, int step) {
    // The ends of a planned way were chosen, also where the route goes on from there.
    const auto isEnd = [](std::string_view picture) {
        return std::ranges::any_of(std::array{NAV_Start, NAV_End}, [&](int symbol) {
            return picture.substr(picture.find_last_of("/\\") + 1) ==
                   NameOf(symbol, &SymbolFiles::picture).View();
        });
    };
    // Stops at the first and last waypoint in either direction. An index outside the route comes
    // back unchanged, and StopsAfter relies on that to end its loop.
    while (index > 0 && index < route.Numero() - 1 && IsTurn(route[index]) &&
           !isEnd(route[index].GetSubString(TBaliza::Symbol)))
        index += step;
    return index;
}

// The waypoint at `index` itself isn't counted: with stops at 0, 2 and 4 of five waypoints, the
// count after 0 is 2.
int StopsAfter(const TBalizasBase& route, int index) {
    int count = 0;
    while (route.Existe(index = StopFrom(route, index + 1))) count++;
    return count;
}

// ---- Words

void Set_Voice_Sound_Path(const char* name, TStringNomFitx& file, bool extract) {
    const TStringNomFitx pack = VoicePack(), entry = DString(name) << ".mp3";
    file = DString(pack) << "/" << entry;
    if (!extract) return;
    // From here on `file` names a new temporary file instead of the entry inside the pack.
    file = GestorArchivosTemporales.Nuevo(entry);
    Desen_TAR(pack, entry, file);
}

bool GetNavigateSound(int symbol, TStringNomFitx& file) {
    const DString name = NameOf(symbol, &SymbolFiles::words);
    if (name.strlen()) Set_Voice_Sound_Path(name, file, false);
    return name.strlen();
}

// Scales down below 25 km/h and never up: with a top speed of 5, 200 metres become 40, while at 50
// the ratio of 2 is cut to 1.
double AtPaceOfTravel(double metres) {
    constexpr double kDriverInTownKmh = 25;
    return metres * std::min(RoutingRules().topSpeedKmh / kDriverInTownKmh, 1.0);
}

bool GetNavigateSounds(int symbol, VectorS<TStringNomFitx>& files, int second) {
    // In the order of the four turn codes of each roundabout group, so that the remainder finds
    // the word: 564 is 5 past 559, and 5 % 4 gives "turnright". Reordering the enumeration or this
    // list breaks the match.
    constexpr const char* kTurns[] = {"straight", "turnright", "turnleft", "takethe"};
    const DString name = NameOf(symbol, &SymbolFiles::words);
    if (EsSimboloEntraRotonda(symbol, false)) {
        Say("rbcross", files);
        if (second >= NAV_RoundaboutStraight && second <= NAV_LeftRoundaboutUTurn)
            Say(kTurns[(second - NAV_RoundaboutStraight) % std::size(kTurns)], files);
    }
    if (name.strlen()) Say(name, files);
    return name.strlen();
}

bool GetDistanceSounds(float metres, VectorS<TStringNomFitx>& files) {
    constexpr float kKilometre = 1000, kSomeKilometres = 1500, kNearerToEighty = 65;
    constexpr int kMostHundreds = 8;
    Say("after", files);
    if (metres >= kKilometre) return Say(metres > kSomeKilometres ? "3Km" : "1Km", files), true;
    // Hundreds are rounded down with one metre of grace: 199 gives "200", 198 gives "100", and 950
    // is held at "800". Below that, 70 gives "80" and 60 gives "50".
    const int hundreds = std::min(int(metres + 1) / 100, kMostHundreds);
    Say(DString() << (hundreds > 0 ? hundreds * 100 : metres > kNearerToEighty ? 80 : 50), files);
    Say("meters", files);
    return true;
}
