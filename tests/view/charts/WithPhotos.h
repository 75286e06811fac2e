/*
 * Gives tests a way to make small JPEG photos, tag them and read files back, on top of the
 * controller fixture. Photo saves the pixels first and then lets exiftool change the file in
 * place, through the same shell helper that other tests use for their own commands.
 */
#pragma once
#include <cstdio>
#include <fstream>

#include "charts/photos/TCjtoFotos.h"
#include "drawing/imagefiles/PngJpeg.h"
#include "view/WithController.h"

// Photos whose tags exiftool writes and reads. Their left half is red, their right half blue.
class WithPhotos : public WithController {
protected:
    // Returns standard output alone and drops the exit status, so a failing command shows only in
    // its text. The character is an int to keep byte 0xFF apart from EOF.
    static std::string Output(const std::string& command) {
        std::string text;
        FILE* const pipe = popen(command.c_str(), "r");
        for (int c; (c = std::fgetc(pipe)) != EOF;) text += char(c);
        pclose(pipe);
        return text;
    }

    // Errors are joined to the output, so an empty result after writing tags means success.
    static std::string Exiftool(const std::string& options, const Path& file) {
        return Output("exiftool -q -overwrite_original " + options + " '" + file.string() + "' 2>&1");
    }

    static std::string Bytes(const Path& file) {
        std::ifstream in(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }

    static void Write(const Path& file, std::string_view bytes) {
        std::filesystem::create_directories(file.parent_path());
        std::ofstream(file, std::ios::binary) << bytes;
    }

    Path Photo(const std::string& name, const std::string& tags = "", int width = 320, int height = 240) {
        TDibIG pixels;
        pixels.Crea(width, -height, 24, 321);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
                pixels.SetPixel(x, y, x < width / 2 ? TColoresIG::LtRed : TColoresIG::LtBlue, -1);
        std::vector<uint8_t> file;
        EXPECT_TRUE(SaveJpeg(pixels, file, error));
        Write(docs / name, std::string(file.begin(), file.end()));
        if (!tags.empty()) {
            EXPECT_EQ(Exiftool(tags, docs / name), "");
        }
        return docs / name;
    }

    // So many seconds after the start of NewTrack, by the local clock.
    static std::string TakenAfter(double seconds) {
        DString text;
        TTemps(noon + seconds - hora_local_global).A_str_aaaa_mm_dd_hora(text);
        // EXIF dates have colons between year, month and day.
        text.Sustituye('-', ':');
        return std::string(" -DateTimeOriginal='") + text.c_str() + "' ";
    }
};
