/*
 * Fills the list of global types from a DBF table and copies their styles onto the layers of a
 * map. Linka loads the table if its own list asks for it, then LinkaCapasGlobal walks the layers;
 * with LinkByGarminCode, BuscaGar looks up the type of a layer, and a match overwrites the layer.
 * Such a match also marks the type as used, which is what ObtenHijos_Adv goes by. The table has to
 * be read first, since BuscaGar finds nothing in an empty list.
 */
#include "polylines/layers/TCapasPolilineasGlobal.h"

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TParserDBF.h"
#include "polylines/layers/TCapasPolilineasMain.h"

TCapasPolilineasGlobal CapasGlobal;

namespace {

using Type = TCapaPolilineas;

// The cell has red in its highest byte, and after the swap it is in the lowest: "FF8000" becomes
// 0x0080FF.
TColorIG FromHex(const DString& cell) {
    TColorIG colour = uint32_t(cell.ahextoi());
    colour.Invierte_Rojo_Azul();
    return colour;
}

// An N as second character hides the type but keeps its family: "2N" is read as 29, and BuscaGar
// compares only 29 / 10 = 2. Other cells leave the visible bit as it was, unless 0x8000 is set in
// the number.
void ReadDimension(Type& type, const DString& cell) {
    constexpr int kHiddenBit = 0x8000;
    DString digits = cell;
    const bool hidden = cell[1] == 'N';
    if (hidden) digits[1] = '9';
    type.dim = int16_t(digits.atoi());
    if (hidden || digits.atoi() & kHiddenBit) type.bits.visible = false;
}

void ReadCodes(Type& type, const DString& cell) {
    VectorS<DString> codes;
    cell.Separa_En_Palabras(",", codes);
    for (const DString& code : codes) type.codigos_garmin.Anyade(code.ahextoi());
}

constexpr std::pair<const char*, void (*)(Type&, const DString&)> Columns[] = {
    {"LAYNAME_ES", [](Type& type, const DString& cell) { type.nombre = cell; }},
    {"TYPE_ID", [](Type& type, const DString& cell) { type.idcapa = type.tipo_global = cell.atoi(); }},
    {"DIM", ReadDimension},
    {"HEX_CODE", ReadCodes},
    {"CLR_DAY2", [](Type& type, const DString& cell) { type.attr_dia.color = FromHex(cell); }},
    {"CLR_DAY1", [](Type& type, const DString& cell) { type.attr_dia.color_relleno = FromHex(cell); }},
    {"ZOOM_PROX", [](Type& type, const DString& cell) { type.zoom_prox = float(cell.atof()); }},
    {"ZOOM_DIST", [](Type& type, const DString& cell) { type.zoom_dist = float(cell.atof()); }},
    {"METR_WIDTH", [](Type& type, const DString& cell) { type.attr_dia.ancho_metros = float(cell.atof()); }},
    {"LIN_WIDTH1", [](Type& type, const DString& cell) { type.attr_dia.ancho_pix = cell.atoi(); }},
    {"TRANSPAREN",
     [](Type& type, const DString& cell) { type.attr_dia.alfa = int16_t(TruncInt(cell.atof() * 255)); }},
    {"BMP_FILE", [](Type& type, const DString& cell) { type.fitx_icono = cell; }},
};

// Such an id holds its code in the low 16 bits, and from bit 20 on what kind of feature it is for.
int FamilyOfGarminId(int id) {
    // For 0x10002C the shift gives 1, so the family is 20, and the code that remains for BuscaGar
    // is 0x2C.
    constexpr int kPoints = 0, kLines = 10, kPolygons = 20;
    return id >> 20 == 0 ? kLines : id >> 20 == 1 ? kPolygons : kPoints;
}

}  // namespace

// Columns may come in any order, and those that the list above doesn't name are passed over. An
// empty cell leaves its field as it was.
void TCapaPolilineas::Lee_DBF(TParserDBF& table, int record) {
    DString cell;
    for (int column = 0; column < table.columns.Numero(); column++) {
        table.GetValorCampo(record, column, cell);
        for (const auto& [name, read] : Columns)
            if (cell.strlen() && table.columns[column].name == name) read(*this, cell);
    }
    UpdateEscalasMPix();
}

bool TCapasPolilineasGlobal::Load_Types_dbf(TMonitorProc* monitor) {
    constexpr int kWindowsLatin = 1252;
    // Either flag means that an earlier call has settled the matter, so a table that couldn't be
    // opened isn't tried again for the next map.
    if (usa_tipos_globales || fija) return usa_tipos_globales;
    // "Reading types.dbf"
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24279];
    TStringNomFitx file("types.dbf");
    file.Set_Path_Exe();
    TParserDBF table;
    table.codepage = kWindowsLatin;
    DString error;
    usa_tipos_globales = table.Abre(file, error, false);
    fija = !usa_tipos_globales;
    for (int record = 0; usa_tipos_globales && record < table.Numero(); record++)
        AddLayer(LAYER_NotSet).Lee_DBF(table, record);
    if (monitor) monitor->Process = "";
    return usa_tipos_globales;
}

TCapaPolilineas* TCapasPolilineasGlobal::BuscaGar(unsigned short code, int family) {
    for (TCapaPolilineas& type : lista)
        for (const int own : type.codigos_garmin)
            if (own == code && type.dim / 10 == family / 10) return &type;
    return nullptr;
}

int TCapasPolilineasGlobal::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (TCapaPolilineas& type : lista)
        if (type.num_entidades > 0) children.Anyade(type);
    return children.Numero();
}

TCapasPolilineas* TCapasPolilineas::LinkaCapasGlobal(TCapasPolilineasGlobal& types, int mode) {
    ForEachLayer([&](TCapaPolilineas& layer) {
        if (mode == TCapasPolilineasMain::LinkByType && layer.tipo_global > 0) layer.enlace_global = 0;
        if (mode != TCapasPolilineasMain::LinkByGarminCode) return;
        // Kept because the copy below replaces idcapa with the type's own, while a later linking
        // needs the layer's full id.
        const int id = layer.idcapa;
        TCapaPolilineas* type = types.BuscaGar(static_cast<unsigned short>(id), FamilyOfGarminId(id));
        if (!type) return;
        layer = *type;
        layer.idcapa = id;
        type->num_entidades = 1;
    });
    return this;
}

TCapasPolilineasMain* TCapasPolilineasMain::Linka(int mode, TMonitorProc* monitor) {
    if (usa_tipos_globales) CapasGlobal.Load_Types_dbf(monitor);
    LinkaCapasGlobal(CapasGlobal, mode);
    // The copied styles may bring other opacities, so the remembered answer no longer holds.
    transparencia32 = kNotKnown;
    return this;
}
