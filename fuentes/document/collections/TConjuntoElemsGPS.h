#pragma once
#include <memory>

#include "elements/TElementoGPS.h"

class TBalizas;
class TDatos_VarnoGPS;

// Tracks, routes and waypoint files that the user keeps together, in one GPX or KML file. Sets may nest.
//
// A set owns its members, and they are saved by it alone. The document holds one root, which is no file and
// whose children are the user's sets; below it, members are shown in the document's collections exactly
// while they are in their set. Main thread only.
class TConjuntoElemsGPS : public TElementoGPS {
public:
    explicit TConjuntoElemsGPS(TElementoGPS* parent);
    TConjuntoElemsGPS(TElementoGPS* parent, TDatos_VarnoGPS& document);  // the root
    ~TConjuntoElemsGPS() override;

    const VectorP<TElementoGPS>& Members() const { return members_; }
    bool IsRoot() const { return document_; }

    void InsertaElems(VectorP<TElementoGPS>& read);  // swaps its members for these, unchanged since read
    TConjuntoElemsGPS* CreaNuevo();                  // an empty set in this one, with a free name
    void AddSet(TConjuntoElemsGPS& set);             // takes it over
    // As the set's file holds that member; null: it doesn't know it.
    std::unique_ptr<TElementoGPS> ReadAgain(const TElementoGPS& member) const;
    // The member goes on in the document as the file of its own that it has now; the other takes its place.
    void Exchange(TElementoGPS& member, std::unique_ptr<TElementoGPS> other);
    // These two look into nested sets, and pass over all that is hidden.
    void GetElementosTipo(TTipoObjetoGPS kind, VectorP<TElementoGPS>& found);
    TConjuntoElemsGPS* GetPadre2(const TElementoGPS* e);  // the set that holds it
    void Obten_Modificados(VectorP<TElementoGPS>& changed);

    bool IsFile() const override;  // not the root, nor a nested set
    void Vacia() override;
    bool NombreElemNatural() const override { return nombre.es_extension("GPX"); }
    TStringNomFitx Get_Nom_Guardar_Como() const override;
    bool GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                     const char* options) override;
    bool LeeEx(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool checkOnly,
               const char* options) override;
    bool Lee(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) override;
    void TeGuarde() override;
    bool SaveElement(TElementoGPS* e) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Incre_Extremos(TRectCoord& area) override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    int Numero() const override { return members_.Numero(); }
    TElementoGPS* ElemN(int i) override { return members_.Existe(i) ? &members_[i] : nullptr; }
    bool TieneHijos() const override { return Numero() > 0; }
    int Indice_Subobjeto(const TElementoGPS* e) const override { return members_.Busca_Numero(e); }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Visible_Modificable() override { return true; }
    bool UnLoad() override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attached) override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    void Destroying(TElementoGPS* e) override;
    void PreDelete() override;
    int PuedeCopiarCortarPegarBorrar() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;

private:
    TDatos_VarnoGPS* Document() const { return IsRoot() ? document_ : shownIn_; }
    void Join(TDatos_VarnoGPS* document);  // null: leaves it
    void Adopt(TElementoGPS& member);
    void KeepHead(VectorP<TElementoGPS>& read);
    TBalizas& Waypoints();
    void Show(TElementoGPS& member);
    void Hide(TElementoGPS& member);

    VectorP<TElementoGPS> members_;
    // What stands around the members in the set's GPX file, kept by a list without waypoints. Its name is
    // that of the file, as links depend on it.
    std::unique_ptr<TBalizas> around_;
    TDatos_VarnoGPS* document_ = nullptr;  // of the root
    TDatos_VarnoGPS* shownIn_ = nullptr;   // of the others, while they lie below it
};
