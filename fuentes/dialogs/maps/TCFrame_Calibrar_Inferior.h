#pragma once
#include <memory>
#include <vector>

#include "base/TStringNomFitx.h"
#include "elements/lifetime/RefElemento.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "geo/projections/TProyeccion.h"

class TFrame_Calibrar_Inferior;
class TFrame_Calibrar_Punto;
class TMapa;
class TVisor_VarnoGPS;

// What a point that has no coordinates yet proposes.
struct TDatosCalibraDefecto {
    EProyeccion system = PROY_LatLon;
    TZona zone;
    char northSouth = 0, eastWest = 0;  // 0: none
    bool chosen = false;                // system and zone are those of the last point, not the projection's
};

// The panel below the map in which an image is calibrated: its projection, its outline, and a page for each
// point.
//
// It works on the open map itself, which shows as a plain image until two points fit it to the ground.
// Closing without saving gives the map its old calibration back, or closes it when it had none. A map that
// was calibrated before is then seen from where it was. The panel closes with its map.
class TCFrame_Calibrar_Inferior : public TFrameFlotante {
public:
    enum Page : int { ProjectionPage, OutlinePage, FirstPointPage };

    // These open the panel; null when the user has been told why not, or keeps the panel that is there.
    static TCFrame_Calibrar_Inferior* Calibrar_Mapa(TVisor_VarnoGPS& view, const TStringNomFitx& image);
    static TCFrame_Calibrar_Inferior* Ini_Revisa_Calibracion(TVisor_VarnoGPS& view, TMapa& map);

    TCFrame_Calibrar_Inferior();
    ~TCFrame_Calibrar_Inferior() override;
    void Activate(TMapa& map, TVisor_VarnoGPS& view);

    TMapa* Map() const;  // null once it is closed: the panel then does nothing more
    TVisor_VarnoGPS& View() const;
    TFrame_Calibrar_Inferior& Frame() const { return *frame_; }
    int ActivePage() const { return page_; }
    TFrame_Calibrar_Punto* ActivePoint() const;  // null on the first two pages
    int IndexOf(const TFrame_Calibrar_Punto& page) const;
    int Datum() const { return datum_; }  // of the points
    const TProyeccion& Projection() const { return projection_; }

    bool Lee_Pagina(bool messages);  // into the map, which is then shown anew
    void TakeTyped();                // before the program ends unasked, which keeps what was changed
    void Set_Pagina_Activa(int page);
    void Next();
    void TabLeft();  // these two: the user turns the pages by their tabs
    void TabEntered(int page);
    void ProjectionChosen();
    void GridChosen(EProyeccion grid);  // for a point that has no coordinates yet
    void EliminaPunto();                // that of the active page, after a question
    void StartOutline();
    void Click(const TPointIG& window);
    void Save();

    TStringNomFitx openAgain;  // a workspace, once it has ended

    void Construct() override;
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 1; }
    TFrame* GetFrame() override;
    void GetRecomendedSizes(int& width, int& height) override;
    bool QueryClose() override;
    void Closing() override;
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) override;
    void Pinta_2D(IDCcoord& idc) override;
    void TranslateTexts() override;

    TDatosCalibraDefecto defaults;
    std::vector<TFrame_Calibrar_Punto*> pointPages;  // their sheets own them

private:
    struct Calibration;
    struct ViewBefore;

    Calibration Present() const;
    bool IsChanged();  // since the panel opened
    void ShowProjection();
    void Calcula_datos_defecto();
    void Anyade_Pagina(int point);
    void EliminaPunto(int point);
    void NamePointPages();
    void Actu_Botones();
    void Actu_Sistema_Coordenadas_Frames(const TFrame_Calibrar_Punto* except);
    void Recalcula_Pinta_Mapa(bool force);
    bool FitMap();
    void ClickOutline(const TPointIG& window, const vector2D& pixel);
    void FinEditMarcos();

    TFrame_Calibrar_Inferior* frame_ = nullptr;
    RefElemento map_, view_;
    std::unique_ptr<Calibration> before_;  // null: it had none
    std::unique_ptr<Calibration> begun_;   // what the panel opened with
    std::unique_ptr<ViewBefore> seen_;     // of a map that had one
    TProyeccion projection_;               // the map has another while it shows as a plain image
    TProyeccion proposed_;                 // by the first page
    int datum_ = 0;
    int page_ = ProjectionPage;
    bool calibrated_ = false, saved_ = false;
    bool projectionSettled_ = false;  // by the map's file or the user
    bool turningPages_ = false;       // by itself, not the user
    std::vector<vector2D> outline_;   // pixels of the image, while it is edited
};
