#pragma once
#include <memory>

#include "document/collections/FileCollection.h"

class TBaliza;
class TBalizas;
class TManagerFilesMain;

// The open waypoint files. One of them is the active one: it gets new waypoints, and is saved without asking.
class TVecBalizas : public CollectionOf<TBalizas> {
public:
    explicit TVecBalizas(TElementoGPS* parent, bool = false);
    ~TVecBalizas() override;

    const std::unique_ptr<TManagerFilesMain> folder;  // not shown in the tree

    int Anyade(TBalizas& file, DString& message, int position = -1, bool own = true);  // its position
    bool Anyade_Archivo_Balizas(TBalizas& file);  // false: one of that name is open; it stays the caller's
    int Pos_WPTs(const TStringNomFitx& name) const { return PositionOfFile(name); }
    void Elimina(int i) { list.Elimina(i); }
    bool HayWpts() const;  // some file has a name or a waypoint

    TBalizas* Active() const;         // null: none yet
    void Set_Active(TBalizas* file);  // one that is closed and comes back is it again
    // Which of an open file's lists is the active one, from 1 on; 0: none of them. A set may have several.
    int ActiveIn(TElementoGPS& file) const;
    void SetActiveIn(TElementoGPS& file, int number);  // its last one, if there are fewer by now
    const TBalizas* OpenForNew() const;  // where a new waypoint would go; null: that file isn't open yet
    // By hand, or for what wasn't saved: the usual file for new waypoints is it at once. Else the next start,
    // where it always is, would save its changes without a question.
    void WasOpened(const TElementoGPS* file);
    void HasTakenNew(const TElementoGPS* file);  // the file of new waypoints is the active one from then on
    // For the next start, which opens the file of new waypoints: if a saved set has taken that one over, they
    // get another, or else its waypoints would be there twice.
    void LeaveActiveFileToSet();
    // One beside the usual file takes its part also where no workspace tells so: it may have had to be saved
    // under another name.
    void KeepNameOfActive() const;
    // The active file, opened or made from the settings when needed. One that can't be read is kept under
    // another name, which the user is told.
    TBalizas* Abre_Baliza_Active();
    TBalizas* BalizasUserC();                  // for commands: the first visible file; never null
    TBalizas* BalizasUserA(DString& message);  // for new waypoints; `message` tells when it had to be opened

    bool Incre_Extremos_B(TRectCoord& area, bool withActive);
    // Appends the waypoints whose alarm the position sets off. The first one and `distance` are those of the
    // nearest speed camera, without one of the nearest waypoint; -1: there is none.
    bool Busca_Proximidad(const TPuntoCoord& position, float course, float speed, float& distance,
                          VectorS<TBaliza*>& found);
    void ShowOnlyGeoCaches(bool only) { onlyGeocaches_ = only; }
    virtual bool UseRecorded() const { return true; }

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Incre_Extremos(TRectCoord& area) override { return Incre_Extremos_B(area, true); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool TieneHijos() const override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Campo_Global_Editable(TEnumCampo) const override { return false; }
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    void Destroying(TElementoGPS* e) override;
    TTipoObjetoGPS Tipo_Obj_Hijo() const override { return OBJ_WaypointFile; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    bool SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                     bool submenu) const override;
    bool IsActiveElem(const TElementoGPS& e) const override { return &e == active_; }

private:
    TBalizas& OpenActiveFile(const TStringNomFitx& name);

    const TElementoGPS* active_ = nullptr;
    bool onlyGeocaches_ = false;
};
