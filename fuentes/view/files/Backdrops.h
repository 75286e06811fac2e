#pragma once

class TMapa;
class TVisor_VarnoGPS;

// The maps that come with the program (the world) are backdrops: they stay behind the user's maps, and give
// the view its projection and its extent only while he has none.
// `main`: the main map until now, which stays it while it is open, as the user may have chosen a backdrop.
void KeepBackdropsBehind(TVisor_VarnoGPS& view, const TMapa* main = nullptr);  // when maps have come
// When some have gone: a backdrop that the user brought to the front stays there.
void KeepBackdropsFromLeading(TVisor_VarnoGPS& view, const TMapa* main);
