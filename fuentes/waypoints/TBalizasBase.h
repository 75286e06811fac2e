#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "geo/positions/TRectCoord.h"
#include "waypoints/TBaliza.h"

class BoxIndex;
struct IndexBox;

enum ETipoBalizas : int {
    TB_Normal = 0,
    TB_TrackOrRoute = 2,  // of a track or route: never sorted by the settings
};

// A list of waypoints: the base of waypoint files, tracks and routes.
//
// Waypoints keep their addresses, and no position is empty. Searches by place go through an index of boxes,
// which is built when it is first needed and follows single changes. Its own TeModifique forgets all that is
// derived: call it after changing waypoints behind their backs.
class TBalizasBase : public TElementoGPS {
public:
    TBalizasBase(TTipoObjetoGPS type, TElementoGPS* parent);
    ~TBalizasBase() override;

    ETipoBalizas kind = TB_Normal;
    bool ownsWaypoints = true;    // false: they are others', who keep their parents and take them out in time
    bool isFile = true;           // false: it lives inside a set's file
    bool defaultSymbols = false;  // none of those read from GPX had a symbol of its own
    unsigned groundDue = 1;       // the tick from which ApoyaSuelo works again; 0: all lie on the ground
    TRectCoord extremos;          // as a file's header gives it, while no waypoints are read
    std::unique_ptr<TContenedor> Contenedor;

    // ---- The list ----
    int Numero() const override { return waypoints_.Numero(); }
    bool Existe(int i) const { return waypoints_.Existe(i); }
    TBaliza& operator[](int i) { return waypoints_[i]; }
    const TBaliza& operator[](int i) const { return waypoints_[i]; }
    auto begin() { return waypoints_.begin(); }
    auto begin() const { return waypoints_.begin(); }
    auto end() const { return waypoints_.end(); }

    // Takes over a waypoint made with `new`; -1 or beyond the end appends. Answers its index.
    int Anyade(TBaliza& waypoint, int position = -1, bool notify = true);
    TBaliza& Anyade();  // a new one at the end; fill it before the list is searched again
    void Anyade(const TBalizasBase& other);  // copies
    // These four don't mark the list as changed.
    void Elimina(int i);
    std::unique_ptr<TBaliza> Take(int i);  // null when there is none, or it isn't the list's own
    void ClearWaypoints();
    void Swap(TBalizasBase& other);  // the waypoints
    void Invierte();
    void CompactaQ() { waypoints_.Compacta(); }  // gives spare room back

    int Busca(const char* name) const;  // the first, in any letter case; -1
    int Busca(const TBaliza* waypoint) const;
    // "wpt001", not yet in the list
    void Set_Nombre_porDefecto(TBaliza& waypoint, const char* prefix = nullptr);
    bool IsGeoCache() const;
    bool HidesFoundGeocaches() const;

    // ---- By place ----
    // -1: none
    int Localiza_Proxima_Baliza(const TPuntoCoord& position, const TBaliza* except = nullptr) const;
    // Those that may lie, with their radius, in the rectangle of degrees or within so many metres; in list
    // order. West beyond east crosses the 180° meridian.
    std::vector<TBaliza*> WaypointsIn(double west, double south, double east, double north,
                                      bool ordered = true) const;
    std::vector<TBaliza*> WaypointsNear(const TPuntoCoord& position, double metres) const;

    // ---- Order ----
    void Reordena(int (*compare)(TBaliza&, TBaliza&, void*));
    static int FuncOrdenarBalizas_latitud(TBaliza& a, TBaliza& b, void*);
    // As the user wants lists shown. The file keeps its order, which is his, too.
    void SortBy_Config(VectorP<TElementoGPS>& shown);

    // ---- Files (files/) ----
    bool Lee_Linea_Contenedor(const DString& line);  // an attachment of the list itself
    // The children of `root` that are named `itemName`; those without a position are left out.
    bool Lee_GPX_wpt(TItemXML& root, const char* itemName, DString& error, long long begin = -1,
                     long long end = -1);
    bool Guarda_GPX_wpt(TItemXML& root, const char* itemName, DString& note, TMonitorProc* monitor) const;
    bool Guarda_UPT_Magellan(const TStringNomFitx& file, DString& error) const;

    // ---- As an element ----
    void PreDelete() override;
    bool IsFile() const override { return isFile; }
    bool PermisoBorrarArchivo() override { return true; }
    TContenedor* GetContenedor(int = -1) override { return Contenedor.get(); }
    TContenedor* CreateContenedor(TElementoGPS* = nullptr) override;
    void DeleteContenedor() override;
    void Vacia() override;
    // only UPT
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc*, const char*) override;
    void Cambia_Datums_Todo(int from, int to) override;
    bool Incre_Extremos(TRectCoord& r) override;
    int Indice_Subobjeto(const TElementoGPS* e) const override;
    TElementoGPS* ElemN(int i) override { return Existe(i) ? &waypoints_[i] : nullptr; }
    bool TieneHijos() const override { return Numero() > 0; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    void TeGuarde() override;
    bool Desplaza_Orden_hijo(TElementoGPS* child, int steps) override;
    bool Desplaza_a(TPuntoCoord& to, int i, EMoveFlags flags) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    bool Elimina_SubObjeto(int i) override;
    void ApoyaSuelo(TAltServer& heights, int* missing) override;
    void SortBy(TEnumCampo field, int direction, const TPuntoCoord* centre) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool AnyadeSubCampos(TCampos& fields, TEnumCampo group) override;
    int PuedeEmpilarPropUndo(TEnumCampo field) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;

    static bool IsListWideField(TEnumCampo field);  // read from all waypoints, and set in all

protected:
    void Exchange(int a, int b);
    void CopyContents(const TBalizasBase& other);  // waypoints and attachments
    void TakeAll(TBalizasBase& other);             // appends its waypoints
    void MarkChanged();                            // TeModifique, when what is derived has been kept true
    void ForgetDerived();
    void PutInListOrder(std::vector<TBaliza*>& some) const;
    float ZoomLimit() const;       // the largest NivZoom, when all have one; else -1
    virtual void ListChanged() {}  // waypoints came, went, moved or changed their order

private:
    friend class TBaliza;

    struct Summary {
        bool geocaches = false;
        float zoomLimit = 0;
    };

    void WaypointChanged(TBaliza& waypoint);
    void Account(const TBaliza& waypoint) const;
    void AccountNewcomers() const;
    void Unindex(const TBaliza& waypoint) const;
    static IndexBox ListedBox(const TBaliza& waypoint);
    const BoxIndex& Index() const;
    const Summary& Summarised() const;
    void Renumber() const;
    void Reorder(const std::vector<TBaliza*>& order);

    VectorP<TBaliza> waypoints_{10, 10, false};
    mutable std::unique_ptr<BoxIndex> index_;
    mutable std::optional<Summary> summary_;
    mutable std::vector<const TBaliza*> unaccounted_;  // came since the two were last asked for
    bool keepDerived_ = false;
};
