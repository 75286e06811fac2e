// Which fields each place of the program offers, and which it shows at first.
#include <initializer_list>

#include "base/TRegistroUsuario.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "settings/TConfig.h"

namespace {

void Mas(TCampos& c, std::initializer_list<int> campos) {
    for (int campo : campos) c.Anyade(TEnumCampo(campo));
}
void Mas_Si(bool si, TCampos& c, std::initializer_list<int> campos) {
    if (si) Mas(c, campos);
}
void Mas_Registrados(TCampos& c, TTipoObjetoGPS tipo) { CamposRegistrados().Anyade_CamposR_tipo(c, tipo); }

bool Ulsen() { return Registro.EsVarnoGPS_Ulsen(); }
bool Perdo() { return Registro.EsVarnoGPS_Perdo(); }
bool Proto() { return Registro.EsModoProto(); }

void Planeo_o_Pendiente(TCampos& c) { Mas(c, {Ulsen() ? 31 : 60}); }

}  // namespace

void TCamposRegistrados::Anyade_CamposR_tipo(TCampos& campos, TTipoObjetoGPS tipo) {
    for (const TCampoRegistrado& r : *this)
        if (r.grupo == tipo) campos.Anyade(TEnumCampo(r.id));
}

// ---- Moving map

void TCampos::Set_Campos_Disponibles_MovingMap(int selector) {
    Vacia();
    if (selector == 4) {
        Mas(*this, {500, 501, 502, 503, 504, 505});
        ReordenaAlpha();
        return;
    }
    const DString elegidos = Config->Campos.Fields_List_MovingMap;
    if (elegidos.strlen()) {
        *this << elegidos;
        Mas_Registrados(*this, OBJ_Movil);
    } else {
        if (selector & 1)
            Mas(*this,
                {21, 41, 337, 338, 47, 300, 301, 304, 305, 64, 65, 59, 86, 366, 313, 66, 339, 373, 395});
        if (selector & 2) {
            Mas(*this, {302, 303, 307, 306, 22, 152, 350, 72, 321, 80, 19, 62, 74, 308,
                        317, 20,  18,  334, 89, 90,  363, 91, 92,  17, 39, 25, 46});
            Mas_Si(Proto(), *this, {95, 96, 309, 310});
            Mas(*this, {311, 314, 372, 318, 319, 601, 607, 608, 609, 602, 605, 606, 57});
            Mas_Si(Ulsen() || Proto(), *this, {37, 58});
            Mas(*this, {49});
            Mas_Si(Proto(), *this, {42, 48, 1502, 1503, 61});
            Mas(*this, {335});
            if (Ulsen()) {
                Mas(*this, {63, 68, 69, 75, 76, 88, 67});
                Mas_Si(Proto(), *this, {77});
                Mas(*this, {312, 315, 316});
                Mas_Si(Proto(), *this, {70});
            }
            Mas(*this, {0, 333, 79, 71, 346, 124, 186, 83, 85, 99});
            Mas_Si(Proto(), *this, {73, 81, 82, 2207});
            Mas_Si(Registro.EsVarnoGPS_Vuz(), *this, {2609, 2601, 2602, 2603, 2604, 2605, 2606, 2607, 2608});
            Mas(*this, {87});
            Mas_Si(Proto(), *this, {611, 610, 824, 853, 867, 838, 612, 330, 2103, 347, 348, 364});
            Mas(*this, {340, 341, 342, 344, 133, 376, 352, 351});
            const int tipos = Config->TiempoReal.DistToNext_Poi_Types.Numero();
            for (int i = 0; i < tipos; i++) Mas(*this, {367 + i});
            Mas_Registrados(*this, OBJ_Movil);
        }
    }
    if (!Config->General.IsANTPlus)  // what only sensors tell
        for (int campo : {376, 377, 378, 381, 396, 397, 237}) Elimina(TEnumCampo(campo));
    for (int campo : {56, 74, 44, 93}) Elimina(TEnumCampo(campo));
    ReordenaAlpha();
}

void TCampos::Set_Campos_Disponibles_Lista_MovingMap() {
    Vacia();
    Mas(*this, {605, 19, 89, 41, 606, 607, 904, 903, 905, 46, 608, 609, 21, 306,
                72,  41, 62, 83, 85,  84,  907, 79,  65,  86, 366, 906, 908});
}

void TCampos::Set_Campos_Disponibles_Barra() {
    Vacia();
    Mas(*this, {0, 45, 333, 23, 34, 35, 3, 4, 6, 12, 36});
    Mas_Si(Ulsen(), *this, {8, 9});
    Mas(*this, {10, 74, 13, 14, 15, 16});
    Planeo_o_Pendiente(*this);
    Mas_Si(Perdo() && Proto(), *this, {27});
    Mas(*this, {376, 377, 378, 100, 101, 109, 110, 108, 107, 112, 126, 127, 223,  118,
                119, 121, 137, 138, 125, 122, 123, 124, 186, 104, 105, 164, 2204, 2212});
    Mas_Si(Proto(), *this, {610, 824, 853, 867, 1705, 1708, 1701, 1702, 1703, 1704});
}

// ---- Tracks

void TCampos::Set_Campos_Disponibles_ListaPuntosTrack(bool con_anexos, bool sin_alturas_gps) {
    Mas(*this, {15, 24, 34, 35, 1, 2, 3, 4, 5, 6});
    Mas_Si(!sin_alturas_gps, *this, {43, 44});
    Mas(*this, {12, 36});
    Mas_Si(Ulsen(), *this, {8, 9, 32, 33});
    Mas(*this, {27, 10, 74, 13, 14, 16});
    Mas_Si(Proto(), *this, {38});
    Mas(*this, {376, 377, 378});
    Mas_Si(Perdo(), *this, {60});
    Mas(*this, {97, 331, 332, 1301, 30});
    Mas_Registrados(*this, OBJ_Punto_Track);
    Mas_Si(con_anexos, *this, {343, 717});
    Mas(*this, {26});
}

void TCampos::Set_Campos_Disponibles_HintPuntTracks() {
    Mas(*this, {100, 101});
    Set_Campos_Disponibles_ListaPuntosTrack(false, false);
    Mas(*this, {217, 78});
}

void TCampos::Set_Campos_Disponibles_Lista_Tramos_Ulsen() {
    Mas(*this, {211, 210, 200, 201, 202, 203, 209, 108, 112, 127, 123, 212, 204, 205, 206, 207, 215, 216});
}

void TCampos::Set_Campos_Default_Lista_Tramos_Ulsen() {
    Mas(*this, {211, 210, 200, 201, 209, 108, 112, 127, 123, 212, 204, 205, 206, 207, 215, 216});
}

void TCampos::Set_Campos_Disponibles_Lista_Tramos_Perdo() {
    Mas(*this, {2700, 230, 112, 14, 124, 127, 223, 108, 60, 182, 180, 113});
}

void TCampos::Set_Campos_Default_Lista_Tramos_Perdo() { Set_Campos_Disponibles_Lista_Tramos_Perdo(); }

void TCampos::Set_Campos_Disponibles_Grafica() {
    Vacia();
    Mas(*this, {6, 12, 43, 44, 36, 35, 2, 3, 4});
    Mas_Si(Ulsen(), *this, {9, 8});
    Mas(*this, {10, 74});
    Planeo_o_Pendiente(*this);
    Mas(*this, {16, 32, 33, 27, 376, 377});
    Mas_Registrados(*this, OBJ_Punto_Track);
}

void TCampos::Set_Campos_Disponibles_GraficaX() {
    Vacia();
    Mas(*this, {35, 2, 14, 6, 12, 43, 44, 36, 3, 4});
    Mas_Si(Ulsen(), *this, {9, 8});
    Mas(*this, {10, 74});
    Planeo_o_Pendiente(*this);
    Mas(*this, {16, 32, 33, 376, 377});
}

void TCampos::Set_Campos_Disponibles_Colorv() {
    Mas(*this, {6, 3, 10});
    Mas_Si(Ulsen(), *this, {4, 12, 36, 8, 9});
    Mas(*this, {74});
    Mas_Si(Proto(), *this, {27});
    Mas_Si(Ulsen(), *this, {31, 32, 33});
    Mas_Si(Perdo() || Proto(), *this, {60});
    Mas_Si(Proto(), *this, {38});
    Mas(*this, {35, 2, 13, 43, 44, 376, 377, 378});
    Mas_Registrados(*this, OBJ_Punto_Track);
}

void TCampos::Set_Campos_Libro_Vuelo_Total() {
    Vacia();
    Mas(*this, {184, 130, 102, 109, 110, 108, 131, 113, 101, 605, 104, 105, 106, 107, 143, 111,
                112, 119, 121, 122, 123, 124, 125, 126, 127, 223, 182, 180, 219, 128, 146});
    Mas_Si(Proto(), *this, {153, 148, 161});
}

void TCampos::Set_Campos_Libro_Vuelo_Defecto() {
    Vacia();
    if (Ulsen())
        Mas(*this, {130, 102, 109, 110, 108, 131, 104, 105, 113, 122, 125});
    else
        Mas(*this, {102, 109, 110, 108, 112, 124, 127, 182, 180, 219, 131, 113});
}

void TCampos::Set_Campos_ListaTracks() {
    Vacia();
    Mas(*this, {149, 133, 101, 102, 108, 109, 110, 111, 119, 121, 104, 105,
                126, 107, 112, 153, 116, 117, 169, 102, 173, 113, 713});
}

// ---- Waypoints and maps

void TCampos::Set_Campos_ListaWP(bool corta, bool vacia) {
    if (vacia) Vacia();
    Mas(*this, {703, 701, 702, 705});
    if (corta) return Mas(*this, {707});
    Mas(*this, {715, 714, 707, 730, 731, 713, 741, 727});
    Mas_Si(Proto(), *this, {706, 708, 709, 711, 704, 1401});
    Mas_Registrados(*this, OBJ_Baliza);
}

void TCampos::Set_Campos_ListaWP_Ruta(bool corta, bool vacia) {
    if (vacia) Vacia();
    Mas(*this, {1304});
    Mas_Si(corta, *this, {703, 701});
    Mas(*this, {1301, 1302, 1303});
    Mas_Si(Ulsen() || Proto(), *this, {1307});
    if (!corta) Set_Campos_ListaWP(false, false);
}

void TCampos::Set_Campos_ListaMapas() {
    Vacia();
    Mas(*this, {802, 805, 806, 807});
}

void TCampos::Set_Campos_Disponibles_Hint_Mapas() { Mas(*this, {2707, 805, 857, 858, 833, 834, 849}); }
