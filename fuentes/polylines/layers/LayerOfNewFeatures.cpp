/*
 * Picks the layer for new drawings, and finds or creates one by name when the map's first layer
 * would hide them.
 */
#include "polylines/layers/LayerOfNewFeatures.h"

#include <algorithm>

#include "files/translations/TIdiomaDef.h"
#include "polylines/layers/TCapasPolilineasMain.h"

// All in one colour, lines hardly stand out from the areas beside them.
static bool HidesLines(const TCapaPolilineas& layer) {
    const TAttrLines& style = layer.attr_dia;
    return !layer.bits.visible || (TAttrLines::IsSet(style.color) && style.color == style.color_relleno);
}

int LayerOfNewFeatures(TCapasPolilineasMain& layers) {
    const int usual = std::max(layers.GetNumCapaActiva(true, true), 0);
    // The usual layer stays if the list is fixed, a layer is already active, there are none, or
    // the first shows lines well enough.
    if (layers.fija || layers.GetNumCapaActiva(false, true) >= 0 || !layers.lista.Numero() ||
        !HidesLines(layers.lista[0]))
        return usual;
    constexpr int kWidth = 3;
    constexpr float kOpacity = 0.4f;
    const TColorIG red(200, 0, 60);
    const char* name = PtrIdiomaDef->Mapas[21958];  // "My drawings"
    // Searching by name first reuses the layer from an earlier call.
    TCapaPolilineas* own = layers.Busca(layers.BuscaId(name, -1));
    if (!own) {
        own = layers.Busca(layers.Anyade(name, true, 0, &red, &red, kOpacity, -1));
        own->attr_dia.ancho_pix = own->attr_noche.ancho_pix = kWidth;
    }
    // Once active, it is what the next call returns at the test above.
    layers.SetCapaActiva(own);
    return own->idcapa;
}
