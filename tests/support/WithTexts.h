/*
 * Prepares the language file and clears the global field list around each test, so that fields
 * registered by one don't reach the next.
 */
#pragma once
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "support/WithSettings.h"

// Settings, the program's texts in English, and no registered fields.
class WithTexts : public WithSettings {
protected:
    void SetUp() override {
        WithSettings::SetUp();
        // The test's data folder starts empty, so the language file is put there before the texts
        // are initialised.
        std::filesystem::copy(BUILD_DATA "/idioma.def", datos / "idioma.def");
        DString error;
        ASSERT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
        Campos_DeleteGlobals();
    }
    void TearDown() override {
        Campos_DeleteGlobals();
        WithSettings::TearDown();
    }

    static std::string Nombre(int campo, int form = 0) {
        DString t;
        Nombre_Campo(TEnumCampo(campo), t, form);
        return t.c_str();
    }
};
