/*
 * Runs the global Config against a gps.ini in the test's own application-data folder. A test can
 * write that file, restart the settings and read back values or the file itself. Config is
 * replaced, not reset, at each start.
 */
#pragma once
#include "settings/TConfig.h"
#include "support/WithFolders.h"

inline std::string Value(const char* sec, const char* clave) {
    DString t;
    Config->GetValorStr(sec, clave, t);
    return t.c_str();
}

// The program's settings in folders of their own; InitSettings() stands for a new start of the program.
class WithSettings : public WithFolders {
protected:
    const Path docs = raiz / "docs";

    void SetUp() override {
        WithFolders::SetUp();
        // Replaces the folders set by the base, adding those for documents and temporary files,
        // before Config is initialised.
        TStringNomFitx::SetFolders(raiz.c_str(), datos.c_str(), appdata.c_str(), docs.c_str(), "",
                                   (raiz / "tmp").c_str());
        InitSettings();
    }
    void TearDown() override {
        delete Config;
        // Leaves a fresh, uninitialised object, so later tests neither find a null Config nor
        // inherit these settings.
        Config = new TConfig;
        WithFolders::TearDown();
    }

    static void InitSettings() {
        delete Config;
        Config = new TConfig;
        Config->Init();
    }
    void InitSettings(const std::string& ini) const {  // with this file
        // The old object goes before the file is written, so nothing it might do on destruction
        // can touch the new text.
        delete Config;
        Ini(ini);
        Config = new TConfig;
        Config->Init();
    }

    std::string Ini() const { return Lee(appdata / "gps.ini"); }
    void Ini(const std::string& texto) const { PutFile(appdata / "gps.ini", texto); }
};
