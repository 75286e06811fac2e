/*
 * Gives tests a document to fill with tracks, waypoints and files, and takes it down in the order
 * that its globals need. SetUp loads the language, datum and projection tables before the document
 * is made. The document and its root point at each other: the root passes loading and look-up on
 * to the document and counts the change notices. Message boxes are recorded and answered from a
 * member. The static helpers build elements; Open hands one to the document, while Save writes one
 * to disk and frees it.
 */
#pragma once
#include "base/MessageBoxCodes.h"
#include "document/TDatos_VarnoGPS_PC.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizasPOIs.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "support/WithSettings.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

// A document with the build's data and empty user folders. Its root opens and closes files as the map view
// does.
class WithDocument : public WithSettings {
protected:
    struct Root : TElementoGPS {
        Root() : TElementoGPS(OBJ_View, nullptr) {}
        // Not owned. It is null while the document's constructor runs, because that constructor
        // already needs the root; SetUp fills it in afterwards.
        TDatos_VarnoGPS* document = nullptr;
        // Atomic, so that a test can read the count while another thread raises it.
        std::atomic<int> notices = 0;

        // The error text is dropped here, so the caller learns the outcome from the returned
        // pointer alone.
        TElementoGPS* LoadElement(TStringNomFitx& name, TElementoGPS*, const char*, TElementoGPS*) override {
            DString error;
            return document->Abre_Archivo_pr(TipoExtension(name), name, nullptr, error, nullptr);
        }
        bool DeleteElement(TElementoGPS* e, int) override {
            // The element must have a parent, and leaves it before being freed.
            e->padre->Saca_Hijo(*e);
            delete e;
            return true;
        }
        void Post_DatosModificados(TElementoGPS*) override { notices++; }
        GroundHeights* Ground() const override { return document->ground; }
        TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& name) override {
            return document->Busca_Elemento_GPS_nom(name);
        }
    } root;
    // Declared after root, so it is destroyed before the root it was given.
    std::unique_ptr<TDatos_VarnoGPS> document;
    std::vector<std::string> messages;
    int answer = ANSWER_Yes;
    DString error;

    void SetUp() override {
        WithSettings::SetUp();
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, appdata.c_str(), docs.c_str(), "",
                                   (raiz / "tmp").c_str());
        // The first failure stops the chain and leaves its text in error. SetUp then returns with
        // a null document, which TearDown can still reset.
        ASSERT_TRUE(TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error))
            << error.c_str();
        Config->Crea_Carpetas(false);
        document = std::make_unique<TDatos_VarnoGPS_PC>(&root);
        root.document = document.get();
        // The answer is read at the moment of the call, so a test can change it between two
        // questions. The callback holds this, hence TearDown takes it away.
        ElemsIO.SetCallbackMessageBox(
            [this](const char* text, const char*, int) { return messages.push_back(text), answer; });
    }
    void TearDown() override {
        // The document goes while the projections, the settings and the callback are still there.
        document.reset();
        TVisorVarnoGPSFormat_Cache::DeleteGlobals();  // readers of tiles outlive their maps, and use Config
        ElemsIO.SetCallbackMessageBox({});
        ListaProyecciones->Vacia();
        WithSettings::TearDown();
    }

    static TPuntoCoord Place(double lon, double lat) { return TPuntoCoord(TPuntoGrados(lon, lat)); }
    static constexpr double noon = 1685620800;  // of 1 June 2023, UTC

    // Northwards from 2° E, 41° N: 111 m and 10 seconds from point to point, and 5 m up.
    static TVolGPS* NewTrack(const Path& name, int points = 5, double start = noon) {
        auto* track = new TVolGPS;
        track->nombre = name.c_str();
        for (int i = 0; i < points; i++) {
            TPuntVol& point = track->puntos.Anyade();
            point.Coord = Place(2, 41 + i * 0.001);
            // With the defaults, point 2 lies at 41.002° N and 110 m, at noon plus 20 seconds.
            point.SetAltura(100 + 5.f * float(i));
            point.Temps = start + 10 * i;
        }
        track->RecalculateTodo();
        return track;
    }
    static TBaliza& AddWaypoint(TBalizasBase& list, const char* name, double lon, double lat) {
        TBaliza& waypoint = list.Anyade();
        waypoint.SetSubString(TBaliza::Name, name);
        waypoint.Coord = Place(lon, lat);
        // Comes after Coord is assigned, which would overwrite the altitude.
        waypoint.Coord.alt = TBaliza::kNoAltitude;
        return waypoint;
    }
    template <class T>
    T& Open(T* e) {
        // A refusal fails the test without stopping it, and the reference is returned either way.
        EXPECT_TRUE(document->Anyade_Objeto(e, error));
        return *e;
    }
    void Save(TElementoGPS* e, const Path& name) {
        std::filesystem::create_directories(name.parent_path());
        // The temporary pointer frees the element at the end of this statement, whether or not
        // saving worked, so the caller must not use it again.
        EXPECT_TRUE(std::unique_ptr<TElementoGPS>(e)->GravateComo(name.c_str(), error, nullptr, nullptr))
            << error.c_str();
    }
    static std::vector<TElementoGPS*> Children(TElementoGPS& e) {
        VectorP<TElementoGPS> list(10, 10, false);
        e.ObtenHijos_Adv(list, nullptr);
        std::vector<TElementoGPS*> children;
        for (TElementoGPS& child : list) children.push_back(&child);
        return children;
    }
    static std::string Names(TElementoGPS& parent) {
        std::string names;
        for (TElementoGPS* child : Children(parent)) {
            DString name;
            child->Nom__Elemento(name);
            // Children "a" and "b" give "a|b"; no children give an empty string.
            names += (names.empty() ? "" : "|") + std::string(name.c_str());
        }
        return names;
    }
};
