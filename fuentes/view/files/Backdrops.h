#pragma once

class TVisor_VarnoGPS;

// The maps that come with the program (the world) are backdrops: they stay behind the user's maps, and give
// the view its projection and its extent only while he has none. To be called when maps have come or gone.
void KeepBackdropsBehind(TVisor_VarnoGPS& view);
