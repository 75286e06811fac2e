#pragma once
#include <array>
#include <memory>

#include "base/TTemps.h"
#include "elements/TElementoGPS.h"
#include "geo/colours/TColorIG.h"
#include "geo/positions/TPuntoCoord.h"
#include "waypoints/TModoPresentacion.h"
#include "waypoints/short_float10.h"

class TFicheroZKV;
class TGeoCode;
class TItemXML;
class TPolilineaCoords;
struct TDataPointPlugIn;
struct TFontIG;

// A waypoint: a named place with a symbol, a style and perhaps a radius. Also the point of a route.
//
// Its name is `nombre`; the other texts lie packed in one block. In a list it keeps its address. Who changes
// `Coord`, `Radio` or `NivZoom` of a listed one calls its TeModifique, or the list's after changing many.
class TBaliza : public TElementoGPS {
public:
    enum EText : int { Name, Description, Symbol, Overlay, Url, GpxComment, GpxType, LinkText, TextCount };
    enum ESelection : int { Selected = 1, Pointed = 2, Alarmed = 4 };  // bits, for painting
    enum EFound : int { FoundName = 1, FoundLatitude = 2, FoundLongitude = 4, FoundPosition = 6 };
    static constexpr float kNoAltitude = -9999;
    static constexpr int kPlainCode = 18, kSpeedCameraCategory = 1326;

    explicit TBaliza(TElementoGPS* parent = nullptr);
    TBaliza(const TBaliza& other);  // without a parent
    ~TBaliza() override;
    TBaliza& operator=(const TBaliza& other);     // all but the parent
    bool operator==(const TBaliza& other) const;  // the names are
    TBaliza& operator=(const TGeoCode& address);  // takes its text as the name, and its position

    TPuntoCoord Coord;
    TModoPresentacion Modo;
    TTemps64_UTC Temps;            // below 1: none
    TDibIGyMask* Icono = nullptr;  // the symbol cache's; null until it is looked for
    int Codigo = kPlainCode;    // the owner's: a device's symbol, a manoeuvre, the index of a track's point
    int16_t SubCodigo = 0;      // the exit of a roundabout
    short_float10 NivZoom{-1};  // shown up to a hundredth of this, in metres a pixel; 0 or less: always
    short_float10 Radio;        // metres; 0: none
    uint16_t ColorFondo, ColorTexto;              // 5, 6 and 5 bits
    uint16_t Categoria = 0;                       // of a point of interest
    std::unique_ptr<TPolilineaCoords> Polilinea;  // in a route: the way to the next one
    std::unique_ptr<TContenedor> Contenedor;
    std::unique_ptr<TFontIG> Fuente;  // null: that of the settings

    // ---- Texts and style (TBaliza.cpp) ----
    const char* GetSubString(int text) const;        // "" when there is none; valid until one of them changes
    void SetSubString(int text, const char* value);  // another symbol is looked for again
    void SetAllSubStrings(const char* name, const char* description, const char* symbol,
                          const char* overlay = nullptr, const char* url = nullptr);
    void DeleteStrings() { SetAllSubStrings(nullptr, nullptr, nullptr); }
    const char* GetURL() const { return GetSubString(Url); }
    void SetURL(const char* url);  // "http://" goes before a host; a file beside its own stays as it is
    TColorIG TextColour() const;
    TColorIG BackgroundColour() const;
    void SetTextColour(TColorIG colour);
    void SetBackgroundColour(TColorIG colour);
    void Importa_Props(const TBaliza& model);

    bool HasAltitude() const { return Coord.alt > -1000; }
    float GetRumbo() const;  // radians; -1: none
    bool IsGeoCache() const;
    bool IsGeocacheFound() const;
    bool IsNamedByListing() const;                    // a geocache, whose `nombre` is its code
    bool IsNavionicsPOI(bool variant = false) const;  // a point of interest of a marine chart
    bool esDeRuta() const;                            // its parent is a track or a route
    void Elimina_Polilinea();

    // For devices: in capitals, and only ASCII.
    DString nom_curt_GPS(int = 0) const;
    DString descripcion_GPS() const;
    void Set_Nombre_Altura_Brauniger();  // a short name gets three digits of its altitude

    // ---- Lines and records of files (files/WaypointRecords.cpp, files/WaypointXml.cpp) ----
    // Datum -1 is the internal one. The writers append; `extended`: with style, font and attachments.
    void Grava_Linea_WPT(DString& text, EProyeccion form, int datum, bool extended) const;
    void Grava_Linea_WPT(TFicheroZKV& file, EProyeccion form, int datum, bool extended) const;
    void Grava_Linea_m(TFicheroZKV& file, EProyeccion form, int datum) const;
    bool Lee_Linea_WPT(const char* line, int datum, DString& error, EProyeccion form);
    void Lee_Linea_WPT_Ext(const char* line);  // "w" or "t"
    bool Lee_Linea_m(const char* line, int datum, DString& error, EProyeccion form);
    bool Lee_Linea_Contenedor(const DString& line);
    // Lines of any of these kinds; an "e" line goes on in the file. True: the last "W" line was good.
    bool Lee_Linea_WPT_W_w(const DString& text, TFicheroZKV& file, int datum, DString& error,
                           EProyeccion form);
    bool ReadExtension(TFicheroZKV& file, DString& error);  // right behind an "e" line
    bool Lee_OZI(const DString& line, int datum, DString& error);
    bool Lee_PlugIn(const TDataPointPlugIn& record, int codepage);  // in mapindex/host/
    // The record points into the three texts.
    void Grava_PlugIn(TDataPointPlugIn& record, DString& name, DString& description, DString& symbol) const;

    // Appends an item of that name. `note` gets a text for the user when attachments stay behind.
    bool Guarda_GPX(TItemXML& parent, const char* itemName, DString& note) const;
    // Takes one child or attribute of its item, and sets EFound bits. The position stays on WGS 84. `plain`
    // is cleared when it names a symbol or link, `extended` is set when an extension was copied.
    void Lee_SubItem_GPX(TItemXML& item, int& found, bool& plain, bool& extended, long long begin = -1,
                         long long end = -1);

    // ---- Painting (WaypointPainting.cpp); `selection` is of ESelection ----
    void Pinta(IDCcoord& dc, bool name = true, bool description = true, int selection = 0, bool whole = true);
    // At a pixel. With `test` nothing is drawn: it answers whether that pixel is on its symbol or label.
    bool Pinta2w(IDCcoord& dc, const TPointIG& at, int radiusPixels, bool name, bool description,
                 int selection, bool onlyDot, TPointIG* test = nullptr);
    bool Pinta_Icono_3D(IDCcoord& dc, int selection);
    void Imprime_Datos(IDC& dc, const TPointIG& at, int positionColumn, int descriptionColumn);
    // `distance`: 0 on it, else |dx| + |dy|. `named`: its name is in its own place, and counts.
    bool IsPointOver(IDCcoord& dc, const TPointIG& pixel, int& distance, bool named = true);
    // Its symbol and, when that shows, its name, as they lie around its place. `moved`: with the room at both
    // sides to which the name goes when another is in its way.
    TRectIG MarkAround(IDCcoord& dc, bool named, bool moved = false, bool described = true);
    bool VisibleNivZoom(double pixelsPerMetre) const;
    // `hideFound`: unless it is a geocache that the user has found
    bool IsShown(double pixelsPerMetre, bool hideFound) const;
    bool Visible(IDCcoord& dc) const;
    float CalculaRadioPintar() const;  // metres
    bool Verifica_Carga_DIB();         // whether it has a picture
    virtual void SetFont(IDC& dc);

    // ---- As an element ----
    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) override;
    void Pinta_Drag(IDCcoord& dc, const TPointIG& to, int, int) override;
    void Hint_Elemento(THintElementoParams& p) override;
    bool Retorna_Descripcion_Listas(DString& text) override;
    bool Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) override;
    double GetHeightOnTreeView() override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;

    void Nom__Elemento(DString& text) override;
    bool GetTitulo(DString& text) override;
    TContenedor* GetContenedor(int = -1) override { return Contenedor.get(); }
    TContenedor* CreateContenedor(TElementoGPS* = nullptr) override;
    void DeleteContenedor() override;
    void Vacia() override;
    bool Es_Vacio() const override;
    bool Valida(DString& error) override;
    bool Clonate(TParamsClonate& p) const override;
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    void Cambia_Datums_Todo(int from, int to) override;
    bool Incre_Extremos(TRectCoord& r) override;
    bool TieneHijos() const override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Visible_Modificable() override { return true; }
    int Dragable(int, int) override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Desplaza_a(TPuntoCoord& to, int = -1, EMoveFlags flags = DESPL_Normal) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    int PuedeCopiarCortarPegarBorrar() override;
    bool PuedePredeterminar() const override { return true; }
    void Predeterminar() override;
    TPuntoCoord* CoordPtr(int = -1) override { return &Coord; }
    bool GetCoordsView(int, TPuntoCoord& p, float& heading, bool& unturned, float& speed,
                       EPreferedPosView& place, int, float& zoom) override;
    bool Asocia_Icono(const TDibIGyMask& icon, long long, const TPuntoCoord&) override;
    size_t MemoriaUsada() override;
    bool GetElemTime(TTempsUTC& t) override;
    bool SetElemTime(TTempsUTC& t, int mode) override;
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;

    // (WaypointFields.cpp, WaypointMenu.cpp)
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    void Obten_Campos_Props(TCampos& fields) override;
    void Obten_Campos_Listas(TCampos& fields) override;
    bool AnyadeSubCampos(TCampos& fields, TEnumCampo group) override;
    bool Hay_Lista_Campo(TEnumCampo field) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

private:
    friend class TBalizasBase;

    void ForgetIcon();
    void Pack(const std::array<const char*, TextCount>& texts);

    std::unique_ptr<char[]> texts_;  // how many follow the name, in one byte, then each with its zero

    // Its list's: where it stood when last asked, and what the index of boxes holds for it.
    struct Listing {
        int position = 0;
        int32_t lon = 0, lat = INT32_MAX;
        short_float10 radius;
    };
    mutable Listing listing_;
};

// The waypoint of a track's point; perhaps the flag of its start or end.
class TRkBaliza : public TBaliza {
public:
    enum : uint8_t { Plain, Start, End };

    using TBaliza::TBaliza;
    using TBaliza::operator=;

    uint8_t InioFin = Plain;

    void SetInioFin(bool start);
    bool EsInioFin() const;  // and nobody has changed its name or symbol

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void SetFont(IDC& dc) override;

private:
    const char* flagName_ = "";  // in the language in which it was made
};

// Appends three lines: the distance from a to b, that with climbs (`given`, when it is above 0), and the
// bearing.
void String_Distancia_Rumbo_S(const TPuntoCoord& a, const TPuntoCoord& b, DString& text, bool = false,
                              float given = -1);
