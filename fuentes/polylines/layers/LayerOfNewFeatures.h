#pragma once

class TCapasPolilineasMain;

// The id of the active layer, or of the first one. Maps that were made elsewhere begin with the ground or the
// sea, where nothing drawn would be seen: these get a layer of the user's own, which becomes the active one.
int LayerOfNewFeatures(TCapasPolilineasMain& layers);
