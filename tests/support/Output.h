#pragma once
#include <gtest/gtest.h>

#include <cstdio>
#include <string>

// What a shell command prints. It must succeed.
inline std::string Output(const std::string& command) {
    std::string text;
    FILE* pipe = popen(command.c_str(), "r");
    for (int c; (c = fgetc(pipe)) != EOF;) text += char(c);
    EXPECT_EQ(pclose(pipe), 0) << command << "\n" << text;
    return text;
}
