/*
 * Hides layers of vector maps by rules about pairs of maps that are visible together. The first
 * Update reads the rules from XML. From then on, when there are rules, each call resets the
 * visible2 flags of the layers and runs the rules over the display order. The result holds only
 * for that list of maps, so Update has to run again after maps are opened, closed, moved or
 * hidden.
 */
#include "maps/mapset/TMapMixerRules.h"

#include "files/markup/TGestorXML.h"
#include "maps/element/TMapa.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "vectormaps/TMapaVectorialBase.h"

bool TMapMixerRules::TMapCombinationM::IsMap(const TMapa& map) const {
    return (id > 1 && map.vectorMap && map.vectorMap->internationalId == id) ||
           (type.strlen() && map.nombre.es_extension(type));
}

void TMapMixerRules::TMapCombinationM::ApplyTo(TMapa& map) const {
    if (!map.vectorMap) return;
    for (const int layerId : hiddenLayers)
        if (TCapaPolilineas* layer = map.vectorMap->GetCapas()->Busca(layerId)) layer->visible2 = false;
}

bool TMapMixerRules::TMapCombination::Read(const TItemXML& rule) {
    for (int i = 0; i < rule.Numero(); i++) {
        const TItemXML& item = rule[i];
        const int id = DString(item["id"]).atoi();
        // The names count the parts from 1: "map2" and "layer2" both go to parts[1].
        for (int number = 1; TMapCombinationM & part : parts) {
            if (item.Nombre == (DString("map") << number)) part.id = id, part.type = item["type"];
            if (item.Nombre == (DString("layer") << number) && !DString(item["visible"]).atoi())
                part.hiddenLayers.push_back(id);
            number++;
        }
    }
    return parts[0].IsOk() && parts[1].IsOk();
}

void TMapMixerRules::TMapCombination::Update(std::span<TMapa* const> displayOrder) const {
    TMapa *first = nullptr, *second = nullptr;
    for (TMapa* map : displayOrder) {
        if (!map->bits.visible) continue;
        // A map that fits both parts counts for the first only. Nothing ends the loop early, so
        // the rearmost fitting map wins.
        if (parts[0].IsMap(*map))
            first = map;
        else if (parts[1].IsMap(*map))
            second = map;
    }
    if (first && second) parts[0].ApplyTo(*first), parts[1].ApplyTo(*second);
}

void TMapMixerRules::Load() {
    TStringNomFitx own = "MixMapRules.xml", shipped = own;
    own.Set_Path_AppData();
    TItemXML root;
    DString ignored;
    const bool read = TGestorXML().Lee(own, root, ignored) ||
                      (shipped.Set_Path_Exe() && TGestorXML().Lee(shipped, root, ignored));
    // When neither file can be read this still counts as loaded, so the disk isn't searched at
    // every update.
    loaded_ = !read || root.Nombre == "MapRules";
    for (int i = 0; read && loaded_ && i < root.Numero(); i++)
        if (TMapCombination rule; root[i].Nombre == "MapCombination" && rule.Read(root[i]))
            rules_.push_back(rule);
}

void TMapMixerRules::Update(std::span<TMapa* const> displayOrder) {
    if (!loaded_) Load();
    if (rules_.empty()) return;
    // ApplyTo only hides, so the flags are reset first; else a layer would stay hidden after the
    // partner map has gone.
    for (TMapa* map : displayOrder)
        if (map->vectorMap) map->vectorMap->GetCapas()->ResetVisible2();
    for (const TMapCombination& rule : rules_) rule.Update(displayOrder);
}
