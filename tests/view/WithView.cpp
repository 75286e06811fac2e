#include "view/WithView.h"

#include <cstdio>

void WithView::Pinta(const char* name, int datum) {
    ASSERT_TRUE(picture.Crea(int(view.width), int(view.height)));
    ASSERT_TRUE(view.BeginPaint(picture));
    view.RestoreAll();
    view.Clear(TColoresIG::White);
    TRejilla().Pinta(view, datum);
    view.EndPaint();

    const char* folder = std::getenv("PICTURES");
    if (!folder || !name) return;
    std::FILE* file = std::fopen((std::string(folder) + "/" + name + ".ppm").c_str(), "wb");
    ASSERT_TRUE(file);
    std::fprintf(file, "P6\n%d %d\n255\n", picture.Width(), std::abs(picture.Height()));
    for (int y = 0; y < std::abs(picture.Height()); y++)
        for (int x = 0; x < picture.Width(); x++) {
            const TColorIG c = picture.GetPixel(x, y);
            for (int part : {c.Red(), c.Green(), c.Blue()}) std::fputc(part, file);
        }
    std::fclose(file);
}

int WithView::Pintados(const TRectIG& r) const {
    int n = 0;
    for (int y = r.top; y < r.bottom; y++)
        for (int x = r.left; x < r.right; x++) n += Hay(x, y);
    return n;
}
