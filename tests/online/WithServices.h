/*
 * Gives tests of online features a world without windows or a person. WithServices extends the
 * settings fixture with the user's folders and answers yes to message boxes, and its view stands
 * in for both the root of the data tree and the host that online code calls back. That view
 * carries nothing out: it notes files, pages and commands in shown and commands, where a test can
 * look afterwards. SetHost redirects a service to a local server, also in the middle of a test.
 */
#pragma once
#include <gmock/gmock.h>

#include "elements/TElementoGPS.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "online/OnlineHost.h"
#include "support/TestServer.h"
#include "support/WithSettings.h"

// A root of the data tree that notes what it is asked to show.
struct StandInView : TElementoGPS, OnlineHost {
    StandInView() : TElementoGPS(OBJ_View, nullptr) {}
    bool VisibleArea(TRectCoord& area) override { return area.Importa_LatLon84(2, 41, 3, 42), true; }
    void OpenDownloads(const VectorS<TStringNomFitx>& files) override {
        for (const TStringNomFitx& file : files) shown.push_back(file.c_str());
    }
    void ShowWebPage(const char* address) override { shown.push_back(address); }
    void PostCommand(int id, const DString& options) override { commands.emplace_back(id, options.c_str()); }
    // The same element is returned on each call and belongs to the view, so a caller must not
    // delete it.
    TElementoGPS* LoadElement(TStringNomFitx& name, TElementoGPS*, const char* options,
                              TElementoGPS*) override {
        shown.push_back(name.c_str());
        openedWith = options;
        return &opened;
    }

    std::vector<std::string> shown;
    std::string openedWith;  // the options of the last file
    std::vector<std::pair<int, std::string>> commands;
    TElementoGPS opened{OBJ_Track, nullptr};
};

// Settings, the user's folders, and a user who says yes.
class WithServices : public WithSettings {
protected:
    void SetUp() override {
        // The base comes first, as the lines below need the folders and Config.
        WithSettings::SetUp();
        std::filesystem::create_directories(docs);
        std::filesystem::create_directories(raiz / "tmp");
        Config->Crea_Carpetas(false);
        ElemsIO.SetCallbackMessageBox([](const char*, const char*, int) { return ANSWER_Yes; });
    }
    void TearDown() override {
        // ElemsIO outlives the test, so the answer is taken back, or it would go on replying yes
        // in tests that did not ask for it.
        ElemsIO.SetCallbackMessageBox({});
        WithSettings::TearDown();
    }

    static void SetHost(const char* key, const std::string& value) {
        Config->SetValorStr("Hosts", key, value.c_str());
    }
    static Path Folder(const char* macro) {
        TStringNomFitx folder = macro;
        Config->Decodifica_MacrosVarnoGPS(folder);
        return folder.c_str();
    }
    static VectorP<TElementoGPS> Children(TElementoGPS& e) {
        VectorP<TElementoGPS> children(10, 10, false);
        e.ObtenHijos_Adv(children, nullptr);
        return children;
    }
    static std::vector<std::string> Names(TElementoGPS& e) {
        std::vector<std::string> names;
        for (TElementoGPS& child : Children(e)) {
            DString name;
            child.Nom__Elemento(name);
            names.push_back(name.c_str());
        }
        return names;
    }

    StandInView view;
};
