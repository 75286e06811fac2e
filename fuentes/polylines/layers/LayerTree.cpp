// What layers and their lists do in the data tree.
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/convert/Conversions.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr int kTreeDrag = 2;  // the kind of dragging
constexpr int kCopyAndPaste = 5;

// Climbs from `e` through `padre`. An element counts as lying in itself, so the callers refuse
// dropping a layer on itself as well as on something below it, either of which would close the
// tree into a loop. A null `e` gives false.
bool LiesIn(const TElementoGPS* e, const TElementoGPS& ancestor) {
    while (e && e != &ancestor) e = e->padre;
    return e;
}

// The order of the pairs is the order in the menu, and a command whose flag is false is left out.
void AddCommands(TVectorComandas& menu, std::initializer_list<std::pair<TComandasVarnoGPS, bool>> commands) {
    for (const auto& [command, offered] : commands)
        if (offered) menu.Anyade_Comanda(command);
}

}  // namespace

// ---- A layer

bool TCapaPolilineas::TieneHijos() const { return ver_subcapas && subcapas && subcapas->TieneHijos(); }

// With `ver_subcapas` off the vector stays as it is and the result is 0, even if there are
// sublayers.
int TCapaPolilineas::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    return ver_subcapas && subcapas ? subcapas->ObtenHijos_Adv(children, p) : 0;
}

// A layer goes into the list of sublayers, which is created on demand. Features and tracks are
// handed to the feature set above instead, because a layer holds no features itself: they belong
// to it through `capa_id`.
bool TCapaPolilineas::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (p.copia || LiesIn(this, child)) return false;
    if (child.Tipo() == OBJ_Layer) return Sublayers().Inserta_Hijo(child, p, error);

    // The feature set of the top list comes first. Without one, the nearest vector map above takes
    // the features.
    TElementoGPS* holder = GetPolilineas() ? GetPolilineas() : GetPadreTipo(OBJ_VectorMap);
    if (!holder) return false;
    if (child.Tipo() == OBJ_Polyline) {
        // Set before the insertion, so that the holder already receives the feature with its new
        // layer.
        static_cast<TPolilineaCoords&>(child).capa_id = idcapa;
        return holder->Inserta_Hijo(child, p, error);
    }
    const auto* track = dynamic_cast<const TVolGPS*>(&child);
    if (!track) return false;
    auto lines = std::make_unique<TCjtoPolilineasCoords>();
    Convierte_Track_Polilineas(*track, *lines);
    // One track may yield several lines, and each needs the id of this layer.
    for (TPolilineaCoords& line : lines->lineas) line.capa_id = idcapa;
    // On this way out `lines` still owns the converted set and frees it, and the track remains
    // untouched with the caller.
    if (!lines->Numero() || !holder->Inserta_Hijo(*lines, p, error)) return false;
    // The holder has taken over the set, so the pointer must let go of it without deleting. The
    // track goes only now, when nothing can fail any more.
    lines.release();  // it was used up
    delete track;
    return true;
}

// Reaches direct sublayers only. Features are not taken out here, so for them the result is false.
bool TCapaPolilineas::Saca_Hijo(TElementoGPS& child) { return subcapas && subcapas->Saca_Hijo(child); }

bool TCapaPolilineas::Desplaza_Orden_hijo(TElementoGPS* child, int steps) {
    return subcapas && subcapas->Desplaza_Orden_hijo(child, steps);
}

int TCapaPolilineas::Dragable(int kind, int) { return kind == kTreeDrag && !es_clase; }

// A level takes nothing. Tracks and waypoints are accepted as copies only, so dragging them here
// without copying is refused.
bool TCapaPolilineas::Aceptas_Drag(TElementoGPS& e, bool copy) {
    if (es_clase || LiesIn(this, e)) return false;
    // A copy may come from anywhere but the list this layer is in itself. A move must stay within
    // one map.
    if (e.Tipo() == OBJ_Layer)
        return copy ? e.padre != padre : static_cast<TCapaPolilineas&>(e).GetMapa() == GetMapa();
    return copy && (e.Tipo() == OBJ_Track || e.Tipo() == OBJ_TrackSection || e.Tipo() == OBJ_Waypoint ||
                    e.Tipo() == OBJ_WaypointFile);
}

// A level is offered its properties and deletion, but can't become the active layer or get new
// layers. The commands on sublayers also need `subcapas` to exist, though the list may be empty.
int TCapaPolilineas::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    const bool prototype = EsModoProto();
    menu.Anyade_Comanda(CMD_Properties, true);
    AddCommands(menu, {{CMD_MakeActiveLayer, !es_clase},
                       {CMD_DeleteLayer, true},
                       {CMD_ShowElementOfLayer, prototype},
                       {CMD_NextElementOfLayer, prototype},
                       {CMD_PassPropertiesOnToSublayers, prototype && subcapas},
                       {CMD_MergeSublayers, prototype && subcapas}});
    if (prototype) menu.Anyade_Comanda(CMD_ShowLayerLines, false, "Command_EditPol_Popup_Reduccion_Puntos");
    AddCommands(menu, {{CMD_LabelByActiveLayer, prototype}, {CMD_NewLayer, !es_clase}});
    return true;
}

int TCapaPolilineas::PuedeCopiarCortarPegarBorrar() { return es_clase ? 0 : kCopyAndPaste; }

// What gets copied is the features, not the layer: the set is asked with a filter such as
// "layer=5000" for the layer of id 5000. Null when no feature set lies above.
TElementoGPS* TCapaPolilineas::CreaElementoToCopy(const char*) {
    return GetPolilineas() ? GetPolilineas()->CreaElementoToCopy(DString("layer=") << idcapa) : nullptr;
}

// A changed style may alter whether the map needs transparency, so the answer kept in the top list
// is dropped first. The cast gives null for a layer outside such a tree.
void TCapaPolilineas::TeModifique(TeModifiqueParam* p) {
    if (auto* top = dynamic_cast<TCapasPolilineasMain*>(GetCapasMain()))
        top->transparencia32 = TCapasPolilineasMain::kNotKnown;
    // The parent gets the first chance to save the layer. The general handling follows only if
    // there is no parent or it declines.
    if (!padre || !padre->SaveElement(this)) TElementoGPS::TeModifique(p);
}

// Counts just what the layer holds outside its own object. The list that owns it adds the size of
// the object, so adding it here too would count it twice.
size_t TCapaPolilineas::MemoriaUsada() {
    return nombre.memsize() + fitx_icono.memsize() + (subcapas ? subcapas->MemoriaUsada() : 0);
}

// ---- A list

void TCapasPolilineas::Nom__Elemento(DString& text) {
    text = es_clase ? PtrIdiomaDef->Menu[136] : PtrIdiomaDef->Mapas[157];  // "Levels", "Layers"
}

// Returns the size of the whole vector, including what was in it before the call. In a recursive
// call each layer is followed by its sublayers, except where `ver_subcapas` hides them.
int TCapasPolilineas::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    for (TCapaPolilineas& layer : lista) {
        children.Anyade(layer);
        if (p && p->recursive) layer.ObtenHijos_Adv(children, p);
    }
    return children.Numero();
}

// Compares addresses over the whole tree, so it also finds sublayers that the data tree doesn't
// show.
bool TCapasPolilineas::Busca_Elemento_GPS(const TElementoGPS& e) const {
    bool found = &e == this;
    ForEachLayer([&](const TCapaPolilineas& layer) { found |= &layer == &e; });
    return found;
}

// Takes over the child: a layer is linked in as it is, while a list gives up its layers and is
// deleted. The layer must be out of its former list by then, since nothing here removes it from
// there. On false the child still belongs to the caller.
bool TCapasPolilineas::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString&) {
    if (p.copia || LiesIn(this, child)) return false;
    if (child.Tipo() == OBJ_Layer) {
        lista.Anyade(static_cast<TCapaPolilineas&>(child));
        child.padre = this;
    } else if (child.Tipo() == OBJ_LayerList) {
        // The layers must move before the delete, which would otherwise destroy them along with
        // their list.
        TakeLayersOf(static_cast<TCapasPolilineas&>(child));
        delete &child;
    } else {
        return false;
    }
    TeModifique();
    return true;
}

// Looks in this very list, not in sublayers. The layer isn't deleted: from here on the caller owns
// it.
bool TCapasPolilineas::Saca_Hijo(TElementoGPS& child) {
    if (child.Tipo() != OBJ_Layer ||
        !lista.Elimina_sinDelete(lista.Busca_Numero(static_cast<TCapaPolilineas*>(&child))))
        return false;
    child.padre = nullptr;
    return true;
}

// Zero steps move nothing and only ask whether there is an order to change, which takes two layers
// or more.
bool TCapasPolilineas::Desplaza_Orden_hijo(TElementoGPS* child, int steps) {
    if (es_clase) return false;
    if (!steps) return lista.Numero() > 1;
    const int from = lista.Busca_Numero(dynamic_cast<TCapaPolilineas*>(child));
    if (from < 0 || !lista.Existe(from + steps)) return false;
    // The target counts after the removal, so it is the final place. In A B C D, moving B by 2
    // goes from 1 to 3: without B the list is A C D, and B lands at its end.
    lista.Anyade(lista.Elimina_sinDelete(from), from + steps);
    TeModifique();
    return true;
}

int TCapasPolilineas::Dragable(int kind, int) { return kind == kTreeDrag && !es_clase; }

// A whole list is accepted only as a copy. A single layer must come from another list, and a move
// must stay within the map.
bool TCapasPolilineas::Aceptas_Drag(TElementoGPS& e, bool copy) {
    if (es_clase || LiesIn(this, e)) return false;
    if (e.Tipo() == OBJ_LayerList) return copy;
    return e.Tipo() == OBJ_Layer && e.padre != this &&
           (copy || static_cast<TCapaPolilineas&>(e).GetMapa() == GetMapa());
}

size_t TCapasPolilineas::MemoriaUsada() {
    size_t bytes = sizeof *this;
    // For each layer: the object, the pointer to it in the list, and what it holds elsewhere.
    for (TCapaPolilineas& layer : lista) bytes += sizeof layer + sizeof &layer + layer.MemoriaUsada();
    return bytes;
}

// ---- The top list

int TCapasPolilineasMain::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    AddCommands(menu, {{CMD_NewLayer, !fija},
                       {CMD_ApplyLayerStyleToAll, !fija},
                       {CMD_RemoveEmptyLayers, !fija || EsModoProto()},
                       {CMD_SaveStylesOfLayers, true},
                       {CMD_SortByLayer, !fija},
                       {CMD_SimplifyMap, !fija && EsModoProto()},
                       {CMD_ImportLayers, !fija}});
    return true;
}

int TCapasPolilineasMain::PuedeCopiarCortarPegarBorrar() { return fija ? 0 : kCopyAndPaste; }

// Forgets the transparency before passing the change on, so that whoever is told of it can't find
// the old answer.
void TCapasPolilineasMain::TeModifique(TeModifiqueParam* p) {
    transparencia32 = kNotKnown;
    TElementoGPS::TeModifique(p);
}
