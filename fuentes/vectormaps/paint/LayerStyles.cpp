/*
 * Translates the attributes of each layer into a LayerStyle, which keeps its defaults where an
 * attribute is unset.
 */
#include "vectormaps/paint/LayerStyles.h"

LayerStyles::LayerStyles(const TCapasPolilineas& layers, float metresPerPixel) {
    layers.ForEachLayer([&](const TCapaPolilineas& layer) {
        const TAttrLines& set = *layer.AttrLines();
        LayerStyle style;
        style.layer = &layer;
        // The unknown style ends with the highest rank: after three layers with 0, 1 and 2 it has
        // 3.
        style.rank = unknown_.rank++;
        style.shows = layer.EsPintable(metresPerPixel, 0);
        if (TAttrLines::IsSet(set.color)) style.line = set.color;
        if (TAttrLines::IsSet(set.color_relleno)) style.fill = set.color_relleno;
        if (set.ancho_pix >= 0) style.pixels = set.ancho_pix;
        if (set.ancho_metros > 0) style.metres = set.ancho_metros;
        if (set.alfa > 0 && set.alfa < style.opacity) style.opacity = set.alfa;
        style.penStyle = std::max<int>(set.estilo_linea, 0);
        style.brushStyle = std::max(set.FillStyle(), 0);
        style.fillOptions = layer.opciones_relleno;
        style.icon = set.icono;
        // If an id occurs twice, the first layer keeps it.
        byId_.try_emplace(layer.idcapa, style);
    });
}
