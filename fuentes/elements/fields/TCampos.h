#pragma once
#include <memory>

#include "base/DString.h"
#include "base/Vectors.h"

class TCampos;
enum TEnumCampo : int;

// Lists of data fields: the columns of a list, the rows of a property sheet, the fields of a hint or graph.
//
// An entry may have sub-fields, so a list can be a tree. Copies are deep.
//
// The settings keep a list as text: "5,7:120," are field 5 and field 7, 120 pixels wide. A registered field
// adds its key, name, magnitude and group, so that another run knows it. Groups (the pages of the live data
// panel) stand one behind the other, as "description:fields;".

class TDatosCampo {
public:
    TEnumCampo campo;
    int ancho = -1;          // of the column, in pixels; -1: the field's own
    bool ordenable = false;  // elements may be sorted by it
    int mostrar = 1;
    int grupo = -1;
    std::unique_ptr<TCampos> subcampos;  // may be null
    DString etiqueta;

    explicit TDatosCampo(TEnumCampo field);
    TDatosCampo(const TDatosCampo& other);
    TDatosCampo& operator=(const TDatosCampo& other);
    ~TDatosCampo();

    TCampos& GetCampos();  // the sub-fields; creates the list
    void Anyade(TEnumCampo sub);

    static void GetDescripcionGrupo(int group, DString& text);  // of the live data panel; unknown: unchanged
};

class TCampos : public VectorP<TDatosCampo> {
public:
    TCampos() : VectorP(10, 10, true) {}
    TCampos(const TCampos& other) : TCampos() { *this = other; }
    TCampos(TCampos&&) noexcept = default;
    TCampos& operator=(const TCampos& other);
    TCampos& operator=(TCampos&&) noexcept = default;

    using VectorP::Anyade;
    TDatosCampo* Anyade(TEnumCampo field, const char* label = nullptr);
    int Busca(TEnumCampo field) const;     // -1: absent
    TCampos* BuscaSubM(TEnumCampo field);  // its sub-fields, or null
    void Elimina(TEnumCampo field);        // the first one
    void Elimina(int i) { VectorP::Elimina(i); }
    void Rellenate(const int* fields, int n);                         // appends, up to the first negative one
    void ReordenaAlpha(int first = -1, int last = -1, bool = false);  // by group, then by name
    void Cancela_Forma_Arbol();  // sub-fields follow their field; one level

    void operator<<(const char* text);  // appends
    void operator>>(DString& text) const;

    // The fields offered (Disponibles) or chosen at first (Default) in each place of the program.
    // `Disponibles` of the moving map, the bar and the graphs begin with an empty list, as do the log book
    // and the lists of tracks and maps; the others append.
    // bits: 1 basic, 2 the rest; 4: what else is drawn on the map
    void Set_Campos_Disponibles_MovingMap(int selector);
    void Set_Campos_Disponibles_Lista_MovingMap();
    void Set_Campos_Disponibles_Barra();
    void Set_Campos_Disponibles_HintPuntTracks();
    void Set_Campos_Disponibles_ListaPuntosTrack(bool withAttachments, bool withoutGpsAltitudes);
    void Set_Campos_Disponibles_Hint_Mapas();
    void Set_Campos_Disponibles_Lista_Tramos_Ulsen();
    void Set_Campos_Default_Lista_Tramos_Ulsen();
    void Set_Campos_Disponibles_Lista_Tramos_Perdo();
    void Set_Campos_Default_Lista_Tramos_Perdo();
    void Set_Campos_Disponibles_Grafica();
    void Set_Campos_Disponibles_GraficaX();
    void Set_Campos_Disponibles_Colorv();
    void Set_Campos_Libro_Vuelo_Total();
    void Set_Campos_Libro_Vuelo_Defecto();
    void Set_Campos_ListaTracks();
    void Set_Campos_ListaWP(bool brief, bool isEmpty);
    void Set_Campos_ListaWP_Ruta(bool brief, bool isEmpty);
    void Set_Campos_ListaMapas();
};

int func_reordenar_campos(const TDatosCampo& a, const TDatosCampo& b, void* = nullptr);
