#pragma once
#include "canvas/IDC_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "settings/TConfig.h"
#include "support/WithProjections.h"
#include "view/tools/TRejilla.h"

// A map view without a window, which paints into a picture. Settings are changed in memory and come back.
class WithView : public WithProjections {
protected:
    WithView() {
        view.width = 1920;
        view.height = 1080;
        FontRender.Init();
    }
    ~WithView() override {
        view.Cerrar();
        FontRender.Delete();
        Config->Mapa.Pinta_Rejilla_Grados.ResetValor();
        Config->Mapa.Pinta_Rejilla_UTM.ResetValor();
        Config->Mapa.Pinta_Labels_Rejilla_Grad.ResetValor();
        Config->Mapa.Pinta_Labels_Rejilla_Proy.ResetValor();
        Config->Mapa.Escala_Rejilla_Grados.ResetValor();
        Config->Mapa.Escala_Rejilla_UTM.ResetValor();
        Config->Coordenadas.Sistema.ResetValor();
    }

    static TPuntoCoord Place(double lon, double lat) { return TPuntoCoord(TPuntoGrados(lon, lat)); }

    void Look(const char* projection, double lon, double lat, double scale) {
        view.Set_Proyeccion(Named(projection));
        view.Posiciona_Centro_y_Escala(Place(lon, lat), float(scale));
    }

    // Paints the grids. With PICTURES set to a folder, leaves NAME.ppm there.
    void Pinta(const char* name = nullptr, int datum = -1);
    int PaintedPixels(const TRectIG& r) const;  // how many pixels aren't white
    bool Has(int x, int y) const { return picture.GetPixel(x, y) != TColoresIG::White; }

    IDC_VarnoGPS view;
    TDibIGrasterizable picture;
};
