// A road network, and what is picked on it, in the data tree and the property sheet.
#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "routing/network/TElementoRedSeleccionado.h"
#include "routing/network/TRedMapa.h"
#include "routing/network/TRedesMapa.h"
#include "routing/network/TTablaTMCGlobal.h"
#include "waypoints/WaypointTools.h"

namespace {

// Puts a road network, and the road or node picked on it, into the data tree and the property
// sheet. One table of fields serves both to list the properties of a network and to work out their
// values. A pick goes through Selecciona_Elemento_Red, which fills the one shared
// TElementoRedSeleccionado; its methods then ask the network kept there. Speed is the one field
// that can be edited, and a change is written for both directions of the link.
constexpr int kTreeIcon = 19;

// Goes through LoadedCells() alone and reads no cell for the sum, so with a network opened lazily
// the result can grow as more cells come into memory.
template <class Count>
size_t SumOfLoaded(const TRedMapa& network, Count count) {
    size_t sum = 0;
    for (const HeldNodes& cell : network.LoadedCells())
        for (const TDataCeldaNodos::Signpost& signpost : cell->signposts) sum += count(signpost);
    return sum;
}

// Asks for the node count of each cell instead of the cells' contents, so nothing has to be
// decoded. Without cells the answer is 0.
size_t LargestCell(const TRedMapa& network) {
    int most = 0;
    for (int cell = 0; cell < network.CellCount(); cell++)
        most = std::max(most, network.Numero_Nodos_Celda(cell));
    return most;
}

// The set sorts the ids and drops repeats. Id 0, a border node without a link, and ids above 999
// are left out. Border nodes with the ids 34, 0, 33, 34 give "33,34,", with the comma at the end.
DString LinkedMaps(const TRedMapa& network) {
    constexpr int kHighestId = 999;
    std::set<int> ids;
    for (const TNodoMapaEx& border : network.borderNodes) ids.insert(border.idInternacional);
    DString text;
    for (const int id : ids)
        if (id >= 1 && id <= kHighestId) text << id << ",";
    return text;
}

// One row of the table below. `count` is a plain function pointer, so the lambdas given for it
// can't capture anything.
struct NetworkField {
    const char *key, *caption;
    size_t (*count)(const TRedMapa&);  // null: the text of LinkedMaps

    // Registers at each call instead of keeping the id. The search in Retorna_Val_Campo_Global2
    // therefore needs a key to give the same field each time, and two rows must not share a key.
    TEnumCampo Id() const { return RegistraCampo(key, caption, count ? MAG_Counter : MAG_None, -1, -1, 1); }
};

using Network = const TRedMapa&;
// A new row is listed and answered without changes elsewhere. The two signpost rows cover loaded
// cells only, and the letters count one extra for each text: "A1" adds 3.
constexpr NetworkField kNetworkFields[] = {
    {"RedMapa::NumCeldas", "{O136}", [](Network n) -> size_t { return n.CellCount(); }},  // "Number of cells"
    {"RedMapa::NumNodos", "{O137}", [](Network n) -> size_t { return n.NodeCount(); }},   // "Number of nodes"
    // "International number"
    {"RedMapa::idInternacional", "{O138}", [](Network n) -> size_t { return n.idInternacional; }},
    {"RedMapa::idSerie", "{O139}", [](Network n) -> size_t { return n.idSerie; }},  // "Number of the series"
    // "Nodes at the border"
    {"RedMapa::NodosInter", "{O140}", [](Network n) { return n.borderNodes.size(); }},
    {"RedMapa::NodosInterKO", "{O141}",  // "Border nodes without a link"
     [](Network n) -> size_t { return std::ranges::count(n.borderNodes, 0, &TNodoMapaEx::idInternacional); }},
    {"RedMapa::PaisesVecinos", "{O142}", nullptr},  // "Linked maps"
    // "Number of traffic locations"
    {"RedMapa::NumTMC", "{O143}", [](Network n) -> size_t { return n.tmc ? n.tmc->Numero() : 0; }},
    {"RedMapa::HaySignpost", "{O144}",  // "Number of signposts"
     [](Network n) { return SumOfLoaded(n, [](auto&) { return 1; }); }},
    {"RedMapa::CharsSignpost", "{O145}",  // "Letters of the signposts"
     [](Network n) { return SumOfLoaded(n, [](auto& signpost) { return signpost.text.strlen() + 1; }); }},
    {"RedMapa::MaxNodosCelda", "{O146}", LargestCell}};  // "Most nodes in a cell"

// "Number of the node"
TEnumCampo NodeField() { return RegistraCampo("RedMapa::IdNodo", "{O147}", MAG_Counter, -1, -1, 1); }
// "Number of the road piece"
TEnumCampo SegmentField() { return RegistraCampo("RedMapa::IdTramo", "{O148}", MAG_Counter, -1, -1, 1); }
// "Speed"
TEnumCampo SpeedField() { return RegistraCampo("RedMapa::TramoSpeed", "{E5}", MAG_Counter, -1, -1, 1); }

// Fills the number and its text together, and returns true so that callers can end with `return
// Answer(...)`.
bool Answer(TValCampo& value, long long number) {
    value.valor = double(number);
    value.texto = DString() << number;
    return true;
}

}  // namespace

// ---- The network

void TRedesMapa::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Mapas[203]; }  // "Road network"

void TRedMapa::Nom__Elemento(DString& text) {
    text = detailed ? PtrIdiomaDef->Mapas[21966] : PtrIdiomaDef->Mapas[21967];  // "Detailed", "Main roads"
}

// The icon is told by its index alone: the file name is emptied and no bitmap is returned.
TDibIG* TRedMapa::GetIcon(int& index, TStringNomFitx& file) {
    index = kTreeIcon;
    file = "";
    return nullptr;
}

void TRedMapa::Obten_Campos_Props(TCampos& fields) {
    for (const NetworkField& field : kNetworkFields) fields.Anyade(field.Id());
}

// Memory use is a general field outside the table, so it is tested first. False means that the
// field is not one of the network's. A row without `count` leaves `valor` as it was and sets only
// the text.
bool TRedMapa::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    if (field == CAMPO_ElementMemoryInUse) return Answer(value, Memoria_Estimada());
    const auto* known = std::ranges::find(kNetworkFields, field, &NetworkField::Id);
    if (known == std::end(kNetworkFields)) return false;
    if (known->count) return Answer(value, static_cast<long long>(known->count(*this)));
    value.texto = LinkedMaps(*this);
    return true;
}

// Building the detailed network is offered only on the one that isn't detailed.
int TRedMapa::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    AddCommands(menu, {CMD_Properties});
    if (!detailed) AddCommands(menu, {CMD_BuildDetailedRoadNetwork});
    return true;
}

// Returns the shared picked element, not a new one, so the next pick on any network overwrites it.
// A routing error counts as nothing found.
TElementoGPS* TRedMapa::Selecciona_Elemento_Red(const TPuntoCoord& point) try {
    constexpr double kFarthestDistance2 = 0.01;
    TElementoRedSeleccionado& picked = SelectedRoad();
    double distance2 = kFarthestDistance2;
    // Cleared before the search, because that may fail or throw. `network` is set only after a
    // find, and so a null there tells the methods below that nothing is picked.
    picked.network = nullptr, picked.node = kNoNode;
    if (!Localiza_Nodo_o_Carretera(point, distance2, false, picked.node, picked.onRoad)) return nullptr;
    picked.network = this;
    return &picked;
} catch (const TXErrorRouting&) {
    return nullptr;
}

// ---- What is picked

TElementoRedSeleccionado& SelectedRoad() {
    static auto& picked = *new TElementoRedSeleccionado;  // outlives every network
    return picked;
}

// Shows the node's number if a node was picked, otherwise the segment's. After a failed pick only
// the blank and a number are left.
void TElementoRedSeleccionado::Nom__Elemento(DString& text) {
    text = "";
    if (network) network->Nom__Elemento(text);
    text << " " << (node == kNoNode ? onRoad.segment : node);
}

void TElementoRedSeleccionado::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(node == kNoNode ? SegmentField() : NodeField());
    if (node == kNoNode) fields.Anyade(SpeedField());
}

// The speed is not kept in the pick but looked up at each request, so that it shows the present
// state of the network. Without a network or a road found the answer is false.
bool TElementoRedSeleccionado::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                                         TParamsRetValCampo&) try {
    if (field == NodeField()) return Answer(value, node);
    if (field == SegmentField()) return Answer(value, onRoad.segment);
    if (field != SpeedField() || !network || !onRoad.Found()) return false;
    TNodoMapa3 from;
    network->GetNodo3(onRoad.from, from);
    // The neighbour alone may not be enough, since two nodes can be joined by several segments;
    // the segment settles which entry is meant. A negative entry means none, and then the field
    // has no value.
    const int entry = from.BuscaEnlaceAi_tramo(onRoad.to, onRoad.segment);
    return entry >= 0 && Answer(value, from.Link(entry).speed * kKmhPerSpeedCode);
} catch (const TXErrorRouting&) {
    return false;
}

bool TElementoRedSeleccionado::Campo_Global_Editable(TEnumCampo field) const { return field == SpeedField(); }

// A link between two cells stands in both.
bool TElementoRedSeleccionado::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value,
                                                      DString& error) try {
    if (field != SpeedField() || !network || !onRoad.Found()) return false;
    // The division is between integers, so a speed between two codes falls to the lower one. Zero
    // and negative input end at code 1, and too high a speed at kHighestSpeedCode.
    const int code = std::clamp(value.AsInteger() / kKmhPerSpeedCode, 1, kHighestSpeedCode);
    // Each direction has an entry of its own at its starting node. The entry number counts within
    // that node, so it has to be looked up again for the second direction.
    for (const auto& [from, to] : {std::pair(onRoad.from, onRoad.to), std::pair(onRoad.to, onRoad.from)}) {
        TNodoMapa3 view;
        network->GetNodo3(from, view);
        if (const int entry = view.BuscaEnlaceAi_tramo(to, onRoad.segment); entry >= 0)
            network->SetSpeed(from, entry, code);
    }
    return true;
} catch (const TXErrorRouting& failure) {
    // Only a routing failure leaves a text in `error`; a refused field returns false without one.
    error = failure.what();
    return false;
}
