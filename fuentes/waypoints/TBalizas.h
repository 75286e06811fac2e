#pragma once
#include "waypoints/TBalizasBase.h"

// A waypoint file: WPT, BWPT, GPX, KML, LOC and others.
//
// A file with bad lines opens with the good ones, leaves a note ("@...") in the error text, and asks for a
// name when it is saved. Writers leave the old file and the element's name alone when they fail.
class TBalizas : public TBalizasBase {
public:
    explicit TBalizas(TElementoGPS* parent = nullptr, ETipoBalizas kind = TB_Normal);
    ~TBalizas() override;
    TBalizas& operator=(const TBalizas& other);

    bool readFromOzi = false;                // it isn't written back over that file
    bool wasActive = false;                  // while it is closed: it took new waypoints
    std::unique_ptr<TElementoGPS> database;  // may be null
    TDibIGyMask* ownIcon = nullptr;          // the symbol cache's
    DString firstText, secondText;           // for its owner
    std::vector<const TBaliza*> lastNear;    // what the last search for an alarm found; only compared

    void Devora(TBalizas& other);                  // takes over all its waypoints
    bool Contiene(const TBaliza& waypoint) const;  // one of that name
    bool Contiene(const TBalizasBase& other) const;
    bool Contiene_Diferente(const TBaliza& waypoint) const;  // another of that name
    TBaliza* NuevaBalizaDefault(IDCcoord& dc, const TPuntoCoord& position, const char* symbol = nullptr);
    void Crea_WPT_ParaEditProts(TBaliza& waypoint) const;  // stands for all of them
    void Set_Nombre_Altura_Brauniger();

    // ---- By place (Proximity.cpp) ----
    // Appends the waypoints in whose radius the position lies, the nearest first. `heading` is in radians,
    // negative: unknown. `distance` is -1 without one, and negative for a speed camera just behind.
    bool Busca_Proximidad(const TPuntoCoord& position, float heading, float, float& distance,
                          VectorS<TBaliza*>& found);
    virtual bool AlarmsAreOn() {
        return true;
    }  // points of interest say no while their layer is hidden; see IsRadar
    void Ordena_Proximidad(const TPuntoCoord& position);
    void Calcula_Centro(TPuntoCoord& centre) const;
    double Distancia_a_la_mas_Cercana(int i) const;  // -1: there is no other

    // ---- Painting (ListPainting.cpp) ----
    void Pinta_(IDCcoord& dc, bool namedOnly, TTElementoGPS_Sels* sels);
    void Pinta_MarkEnter(IDCcoord& dc);
    // The one painted at that pixel, the topmost; else the nearest by |dx| + |dy| within `distance`, which
    // becomes its own (0 for a hit). Null: none.
    TBaliza* Pick(IDCcoord& dc, const TPointIG& pixel, int& distance);
    void RefreshNivZoomGlobal() { ForgetDerived(); }
    bool VisibleNivZoom(double pixelsPerMetre) const;
    bool Imprime_Lista(IDC& dc, const TRectIG& page, int& next);  // true: more pages follow

    // ---- Files (files/) ----
    bool LeeEx2(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
                const char* options);
    bool Lee_WPT(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool headerOnly);
    bool Lee_GPX(TItemXML& root, const char* itemName, DString& error) {
        return Lee_GPX_wpt(root, itemName, error);
    }
    bool Guarda_WPT(TFicheroZKV& file, TMonitorProc* monitor);
    void EndReadGPX();
    void Lee_Symbol_Global(const TStringNomFitx& file);  // a BMP of the file's name is the symbol of all
    static bool ScanIfFileIsGeoCache(const TStringNomFitx& file);

    void Anyade_Submenu_OrderBy(TVectorComandas& menu) const;
    static void Anyade_Submenu_SecondLine(TVectorComandas& menu);

    // ---- As an element ----
    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) override {
        Pinta_(dc, false, sels);
    }
    void Pinta_Drag(IDCcoord& dc, const TPointIG& to, int i, int mode) override;
    void Vacia() override;
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr) override;
    bool LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
               const char* options) override;
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr,
                     const char* options = nullptr) override;
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;
    TStringNomFitx Get_Nom_Guardar_Como() const override;
    bool NombreElemNatural() const override;
    bool RequierePreguntarProy(const TStringNomFitx& file) const override;
    void Set_Default_New_Name() override;
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attached) override;
    bool Clonate(TParamsClonate& p) const override;
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    bool UnLoad() override;
    bool Visible_Modificable() override { return true; }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    TStringNomFitx GetPathIcons() override;
    int Dragable(int, int) override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    int Click_Edit(TPuntoCoord& position, long long& index, TElementoGPS* model, DString& error,
                   unsigned short) override;
    bool Asocia_Icono(const TDibIGyMask& icon, long long index, const TPuntoCoord& position) override;
    int PuedeCopiarCortarPegarBorrar() override;
    size_t MemoriaUsada() override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    void Obten_Campos_Props(TCampos& fields) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;
    bool SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                     bool submenu) const override;

protected:
    void ListChanged() override { dots_ = nullptr; }

private:
    struct Dots;

    bool paintedLabels_ = true;
    std::vector<const TBaliza*> unnamed_;  // whose names had no room then
    std::shared_ptr<Dots> dots_;           // while the map is pushed

    bool Lee_WPT(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly);
    bool Lee_Wpts_PlugIn(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    bool Lee_WPT_OZI(const DString& firstLine, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
    bool Lee_WPT_fs(const DString& firstLine, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
    bool Lee_BWPT(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly);
    bool Lee_GPX(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    bool Lee_LOC(const TStringNomFitx& file, DString& error);
    bool Lee_TXT(const TStringNomFitx& file, DString& error);
    bool Lee_UPT_Magellan(const TStringNomFitx& file, DString& error);
    bool Guarda_WPT(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    bool Guarda_GPX(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    bool Guarda_BWPT(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, const char* options);
    bool Guarda_Export_Vectorial(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
};
