#pragma once
#include "elements/fields/Fields.h"

// Fields of the moving map that no list offers, and so have no row in the catalogue.
constexpr auto CAMPO_LiveAlwaysZero = TEnumCampo(151);
constexpr auto CAMPO_RoadCategory = TEnumCampo(218);
constexpr auto CAMPO_PreviousSection = TEnumCampo(247);  // these four answer with an element
constexpr auto CAMPO_NavRoute = TEnumCampo(355);
constexpr auto CAMPO_NavRecordedTrack = TEnumCampo(356);
constexpr auto CAMPO_NavWaypointAhead = TEnumCampo(380);
constexpr auto CAMPO_NavSignpost = TEnumCampo(364);
constexpr auto CAMPO_FriendsState = TEnumCampo(391);
constexpr auto CAMPO_FriendsMessages = TEnumCampo(394);

constexpr const char* kNoValue = "--";  // the text of a field that can't be computed
