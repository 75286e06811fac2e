/*
 * Runs the whole controller of a map without a window, on a canvas of fixed size. SetUp prepares
 * fonts, the list of maps and the settings, then Start joins a new view and document; tests open
 * files through Show, act by mouse or command, and look at the picture that Paint leaves. Work
 * that the view posts, from whichever thread, waits in one queue and runs on the test's thread, so
 * its results are there only after RunPosted.
 */
#pragma once
#include <mutex>

#include "canvas/IDC_VarnoGPS.h"
#include "document/WithDocument.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/TCacheCeldas_GENERAL.h"
#include "view/ViewPainter.h"
#include "view/WindowCallbacks.h"
#include "view/commands/CommandRow.h"
#include "view/tools/ViewMouse.h"

// A controller with its document and no window. What it posts waits for RunPosted.
class WithController : public WithDocument {
protected:
    struct View : TVisor_VarnoGPS {
        View() : TVisor_VarnoGPS(context) {}
        // ShutDown has to run here: after this body context, mutex and posted are destroyed,
        // before the destructor of the base class starts.
        ~View() override { ShutDown(); }
        // The second argument is ignored, so calls run in the order in which they were posted.
        void Post(std::function<void()> call, int) override {
            const std::scoped_lock lock(mutex);
            posted.push_back(std::move(call));
        }

        struct Context : IDC_VarnoGPS {
            void InvalidateAll(const TTipoInvalidate*) override { repaints++; }
            int repaints = 0;
        } context;
        std::mutex mutex;  // ports post from their threads
        std::vector<std::function<void()>> posted;
    };
    struct Document : TDatos_VarnoGPS_PC {
        explicit Document(View& root) : TDatos_VarnoGPS_PC(&root), view(root) {}
        void Modificado_Objetos(bool fit, TElementoGPS* e) override { view.Modificado_Objetos(fit, e); }
        View& view;
    };
    static constexpr int kWidth = 1000, kHeight = 600;

    void SetUp() override {
        WithDocument::SetUp();
        FontRender.Init();
        ListaMapasPlugIn->Init("", "", error);  // the first start opens a web map
        Config->General.View2DOpenGL = false;
        Config->Vistas.Use_Inertial_Panning_p2 = false;
        Start();
    }
    void TearDown() override {
        view.reset();
        document.reset();
        _CacheCeldas_GENERAL.Cierra();  // its readers use the settings
        FontRender.Delete();
        WithDocument::TearDown();
    }
    // May be called again within a test: the old view goes first, then the document it was given,
    // while settings and saved files stay.
    void Start() {  // the program, anew
        view.reset();
        document.reset();
        view = std::make_unique<View>();
        document = std::make_unique<Document>(*view);
        ElemsIO.SetCallbackMessageBox(
            [this](const char* text, const char*, int) { return messages.push_back(text), answer; });
        view->SetDatos(document.get());
        view->idc.width = kWidth;
        view->idc.height = kHeight;
        view->SizeChanged();
    }
    void RunPosted() {
        // The queue is taken out under the lock and run without it. A call may thus post again,
        // which locks the same mutex, and what it posts waits for the next RunPosted.
        std::unique_lock lock(view->mutex);
        const auto calls = std::exchange(view->posted, {});
        lock.unlock();
        for (const auto& call : calls) call();
    }

    TStringNomFitx SavedTrack(const char* name, int points = 50) {
        Save(NewTrack(docs / name, points), docs / name);
        return (docs / name).c_str();
    }
    // A, B and C, beside the track.
    TStringNomFitx SavedWaypoints(const char* name) {
        auto* file = new TBalizas(nullptr);
        for (const int i : {0, 1, 2})
            AddWaypoint(*file, std::string(1, char('A' + i)).c_str(), 2.02, 41.01 + i * 0.01);
        Save(file, docs / name);
        return (docs / name).c_str();
    }
    // T must be the type that the file opens as, since the cast of a reference throws
    // std::bad_cast otherwise.
    template <class T>
    T& Show(const TStringNomFitx& name) {
        return dynamic_cast<T&>(*view->Abre_Archivo(name, nullptr, nullptr, OPEN_MakeVisible));
    }

    TPointIG Pixel(const TPuntoCoord& place) {
        TPointIG p;
        EXPECT_TRUE(view->idc.cvar(place, p));
        return p;
    }
    ViewMouse& Mouse() { return view->Tool<ViewMouse>(); }
    void Click(const TPointIG& p) {
        Mouse().LButtonDown(p);
        Mouse().LButtonUp(p);
    }
    // With PICTURES set to a folder, leaves NAME.bmp there.
    void Paint(const char* name = nullptr) {
        constexpr int kPadding = 2;  // the picture of a window may be wider than it
        ASSERT_TRUE(picture.Crea(kWidth + kPadding, kHeight) && view->idc.BeginPaint(picture));
        // The picture has 1002 columns, but the view must go on with the 1000 of its window.
        view->idc.width = kWidth;
        view->Tool<ViewPainter>().Pinta2();
        view->idc.EndPaint();
        if (const char* folder = getenv("PICTURES"); folder && name)
            picture.SaveFile_BMP((Path(folder) / name).concat(".bmp").c_str());
    }

    std::unique_ptr<View> view;
    TDibIGrasterizable picture;
};
