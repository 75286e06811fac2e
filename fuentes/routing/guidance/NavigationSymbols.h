#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TBaliza;
class TBalizasBase;

// The instructions of a road route, with their pictures and their spoken words. A waypoint keeps its
// instruction in `Codigo`, and the turn through a roundabout in `SubCodigo`.
//
// Pictures are entries of "navigation.zip" or "navigation_night.zip"; words are MP3 entries of the voice pack
// of the program's language. "Left" roundabouts are those of left-hand traffic.
enum TEnumSymbolsNav : int {
    NAV_None = 0,
    NAV_Undecided = 1,
    NAV_Straight = 100,
    NAV_TurnRound,  // told under way; no route has it
    NAV_BearRight = 200,
    NAV_TurnRight,
    NAV_SharpRight,
    NAV_RightLane,
    NAV_BearLeft = 301,
    NAV_TurnLeft,
    NAV_SharpLeft,
    NAV_LeftLane,
    NAV_Start = 401,
    NAV_End,
    NAV_RoundaboutNoExit,
    NAV_RoundaboutEntry = 501,
    NAV_RoundaboutExitPassed,
    NAV_RoundaboutExitTaken = 504,
    NAV_RoundaboutExit1,  // to exit 8
    NAV_LeftRoundaboutEntry = 550,
    NAV_LeftRoundaboutExit1,  // to exit 8
    NAV_RoundaboutStraight = 559,
    NAV_RoundaboutRight,
    NAV_RoundaboutLeft,
    NAV_RoundaboutUTurn,
    NAV_LeftRoundaboutStraight,
    NAV_LeftRoundaboutRight,
    NAV_LeftRoundaboutLeft,
    NAV_LeftRoundaboutUTurn,
    NAV_Then = 600,
    NAV_EnterHighway = 700,
    NAV_HighwayExitRight,
    NAV_HighwayExitLeft,
    NAV_KeepRight = 704,
    NAV_KeepLeft,
    NAV_NowOnRoad = 801,
    NAV_NowOffRoad,
    NAV_ContinueRight = 1000,
    NAV_ContinueLeft,
    NAV_StayInLeftLane = 1100,
    NAV_StayInRightLane,
    NAV_FirstRight = 1200,
    NAV_SecondRight,
    NAV_ThirdRight,
    NAV_FirstLeft = 1303,
    NAV_SecondLeft,
    NAV_ThirdLeft,
    NAV_ExitLeft = 1400,
    NAV_ExitRight,
    NAV_Ferry = 1500,
    NAV_JunctionFirst = 1600,  // these three mark a junction of several links, until it is decided
    NAV_JunctionLast,
    NAV_JunctionInside,
    NAV_WaypointReached = 1700,
    NAV_Doubtful = 2000,  // the road's bend decides
    NAV_SecondLeftRoundabout,
};
inline constexpr int kMostRoundaboutExits = 8;

bool EsSimboloEntraRotonda(int symbol, bool onlyLeft);  // with a numbered exit

// False, and `file` as it was: it has none. RefreshNavigateSymbol is in document/collections/TVecRutas.h.
bool GetNavigateSymbol(int symbol, TStringNomFitx& file);
void SetNavigationSymbolWpt(TBaliza& waypoint);

// A road route from a file knows its turns only by their pictures; they are no places to stop.
bool IsTurn(const TBaliza& waypoint);
// The stop there, or else the next one in the direction of `step`. Both ends are stops.
int StopFrom(const TBalizasBase& route, int index, int step = 1);
int StopsAfter(const TBalizasBase& route, int index);  // how many

void Set_Voice_Sound_Path(const char* name, TStringNomFitx& file, bool extract);  // extract: a temporary copy
bool GetNavigateSound(int symbol, TStringNomFitx& file);
// What a driver's distance to a turn becomes for the way of travelling: a walker is told when it is nearer.
double AtPaceOfTravel(double metres);
// These append what is to be played in a row.
bool GetNavigateSounds(int symbol, VectorS<TStringNomFitx>& files, int second);
bool GetDistanceSounds(float metres, VectorS<TStringNomFitx>& files);
