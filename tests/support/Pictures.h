#pragma once
#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "drawing/bitmaps/TDibIG.h"

// With PICTURES set to a folder, leaves the picture there: under this name, or that of the test and a number.
inline void KeepPicture(const TDibIG& picture, std::string name = "") {
    const char* folder = std::getenv("PICTURES");
    if (!folder) return;
    static int kept = 0;
    if (name.empty())
        name = testing::UnitTest::GetInstance()->current_test_info()->name() + std::to_string(kept++);
    picture.SaveFile_BMP((std::string(folder) + "/" + name + ".bmp").c_str());
}
