/*
 * Shared includes and matchers of the plug-in tests, together with a settings file that lasts as
 * long as its object.
 */
#pragma once
#include <gmock/gmock.h>

#include "StandInHost.h"
#include "base/System.h"
#include "support/Mutations.h"
#include "support/TestFolder.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// While it lives, the user's settings are these keys of [PlugIns].
struct PlugInSettings {
    explicit PlugInSettings(const std::string& keys) {
        std::filesystem::create_directories(file.parent_path());
        // This replaces the file whole, so two of these objects must not live at once.
        std::ofstream(file) << "[PlugIns]\n" << keys;
    }
    ~PlugInSettings() { std::filesystem::remove(file); }

    const std::filesystem::path file = std::string(GetSystemFolders().appdata) + "/gps.ini";
};
