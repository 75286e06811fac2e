/*
 * Gives the view benchmarks a complete map view that needs no window. The first scene in the
 * process loads the shared tables, fonts and settings, and later scenes find them ready. Each
 * scene then ties a view and a document to each other and sizes the picture that Paint fills. Drag
 * is the common timed loop, one mouse move and one picture for each iteration.
 */
#pragma once
#include <benchmark/benchmark.h>

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS_PC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/tools/ViewMouse.h"

inline constexpr int kWidth = 1920, kHeight = 1080;

// A map view with an empty document, which paints into a picture.
struct ViewScene {
    struct View : TVisor_VarnoGPS {
        View() : TVisor_VarnoGPS(context) {}
        // Runs while this class is still whole, so a Post during the shutdown still reaches the
        // override below.
        ~View() override { ShutDown(); }
        // There is no event loop here, so work posted for later is dropped.
        void Post(std::function<void()>, int) override {}
        IDC_VarnoGPS context;
    };

    ViewScene() {
        [[maybe_unused]] static const bool once = [] {
            TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "/tmp", "/tmp");
            DString error;
            TIdiomaDef::Init2(0, error);
            Datums->Lee(error);
            ListaProyecciones->Init(error);
            FontRender.Init();
            Config->General.View2DOpenGL = false;
            Config->Vistas.Use_Inertial_Panning_p2 = false;
            return true;
        }();
        // The view comes first because the document is built with its pointer; SetDatos then
        // closes the circle.
        view = std::make_unique<View>();
        document = std::make_unique<TDatos_VarnoGPS_PC>(view.get());
        view->SetDatos(document.get());
        view->idc.width = kWidth;
        view->idc.height = kHeight;
        picture.Crea(kWidth, kHeight);
    }
    // Members die in reverse order, which would take the document away first. The reset lets the
    // view go while its document still exists.
    ~ViewScene() { view.reset(); }

    void Paint() {
        view->idc.BeginPaint(picture);
        view->idc.RestoreAll();
        view->Tool<ViewPainter>().Pinta2();
        view->idc.EndPaint();
    }
    void Drag(benchmark::State& state) {
        ViewMouse& mouse = view->Tool<ViewMouse>();
        view->idc.default_mode = TZoomScrolls::PAN;
        Paint();
        mouse.LButtonDown({500, 500});
        for (int step = 0; auto _ : state) {
            // Moves to and fro between x = 500 and 800, 3 pixels a step: step 100 gives 500, step
            // 101 gives 503, step 200 gives 800.
            mouse.MouseMove({500 + 3 * std::abs(++step % 200 - 100), 500}, ViewMouse::Left, false);
            Paint();
        }
    }

    std::unique_ptr<View> view;
    std::unique_ptr<TDatos_VarnoGPS_PC> document;
    TDibIGrasterizable picture;
};
