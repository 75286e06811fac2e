#pragma once

class TMapa;
class TVisor_VarnoGPS;

// The maps that come with the program (the world) are backdrops: they stay behind the user's maps, and give
// the view its projection and its extent only while he has none. To be called when maps have come or gone.
// `main`: the main map until now, which stays it while it is open, as the user may have chosen a backdrop.
void KeepBackdropsBehind(TVisor_VarnoGPS& view, const TMapa* main = nullptr);
