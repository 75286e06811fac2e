/*
 * Reads 3D objects from text, draws them into a small GL context and checks single pixels. Read
 * puts the text in a file and loads it into the shared object, and Show then draws that object
 * from above into the context it is given. The texts cover shapes, textures, VRML, the symbols
 * shipped with the program, and faulty input that must end in an error. The last test paints the
 * sky into a picture and looks at the colours on both sides of the horizon.
 */
#include "dem3d/objects/TCache3DI.h"
#include "dem3d/objects/TObjeto3D.h"
#include "dem3d/scene/THorizonSkyStars3D.h"
#include "drawing/symbols/TCacheBMP.h"
#include "maps/WithMaps.h"
#include "support/GLContext.h"
#include "support/Mutations.h"

namespace {

constexpr TColorIG kBlack = 0;

// Objects seen from above, 10 pixels to the unit, around the middle of 100 x 100 pixels.
class Objects : public WithMaps {
protected:
    // The extension of the name goes along with the text, so VRML is passed with a name in .wrl.
    bool Read(const std::string& text, const std::string& name = "a.3di") {
        return object.Lee(files.Set(name, text), error);
    }
    void Show(GLContext& gl, float heading = 0) {
        ASSERT_TRUE(gl.ok);
        gl.dc.Clear(kBlack);
        // Ten units span 100 pixels, so x = 3 is drawn at 50 + 3 * 10 = 80.
        glMatrixMode(GL_PROJECTION), glLoadIdentity(), glOrtho(-5, 5, -5, 5, -20, 20);
        glMatrixMode(GL_MODELVIEW), glLoadIdentity();
        object.Pinta({0, 0, 0}, gl.gl(), heading, 1, 0, 1, 0);
    }
    // Compares the channels with each other, as lighting changes the brightness of a face.
    static bool IsRed(TColorIG c) {
        return c.Red() > 80 && c.Red() > 3 * c.Green() && c.Red() > 3 * c.Blue();
    }

    TObjeto3D object;
};

TEST_F(Objects, FaceTheirHeading) {
    // POP ends the shift, so the sphere lies at x = 3 while the cube stays in the middle.
    ASSERT_WORKS(
        Read("#define "
             "RED=(255,0,0)\nCOLOR=RED\nPUSHTRANS=[3,0,0]\nSPHERE=[0,0,0]:1\nPOP\nCOLOR=(0,255,0)\nCUBE=[0,0,"
             "0]:1:0\n"));
    GLContext gl;
    Show(gl);
    EXPECT_TRUE(IsRed(gl.At(80, 50)));
    EXPECT_GT(gl.At(50, 50).Green(), 80);
    // A quarter turn takes the sphere from 80, 50 to 50, 20, and its former place must be black
    // again.
    Show(gl, float(M_PI / 2));
    EXPECT_TRUE(IsRed(gl.At(50, 20)));
    EXPECT_TRUE(Shows(gl.At(80, 50), kBlack));
}

TEST_F(Objects, HaveTheirTexturesUprightInEachNewContext) {
    Sheet{64, 64, 0}.Save(files / "wall.bmp");
    // The name is in capitals while the file's is not, so it has to be found whatever the case.
    ASSERT_WORKS(Read("TEXTURET=WALL.BMP\nQUAD=[-4,4,0]:[4,4,0]:[4,-4,0]:[-4,-4,0]\n"));
    // Textures belong to the GL context they were made in, so the second round fails if the object
    // holds on to those of the first.
    for (int opened = 0; opened < 2; opened++) {
        GLContext gl;
        Show(gl);
        EXPECT_TRUE(IsRed(gl.At(85, 15))) << std::hex << gl.At(85, 15).color;
        EXPECT_GT(gl.At(15, 85).Green(), 3 * gl.At(15, 85).Red());
    }
}

TEST_F(Objects, ComeFromVrml) {
    ASSERT_WORKS(Read(
        "#VRML V2.0 utf8\nTransform {\n translation 2 0 0\n children [\n Shape {\n appearance Appearance {\n "
        "material Material {\n"
        " diffuseColor 1 0 0\n }\n }\n geometry IndexedFaceSet {\n coord Coordinate {\n point [\n"
        " -1 0 -1,\n 1 0 -1,\n 1 0 1,\n -1 0 1\n ]\n }\n coordIndex [\n 0, 1, 2, 3, -1\n ]\n }\n }\n ]\n}\n",
        "a.wrl"));
    EXPECT_GT(object.Numero(), 0);
}

TEST_F(Objects, ThoseOfTheProgramShowAndHaveAPictureAndAName) {
    for (const std::string name : {"helicoptero", "TrianguloDNP_3", "sphere_red", "waypoint", "brujula"}) {
        TObjeto3D shipped;
        const TStringNomFitx file((BUILD_DATA "/symbols/3D/" + name + ".3di").c_str());
        ASSERT_WORKS(shipped.Lee(file, error));
        EXPECT_TRUE(shipped.Numero() && shipped.GetIcon2D()) << name;
        const DString shown = CacheBMP->ShownName(file, Cache3DI.FlatIcon(file));
        EXPECT_STRNE(shown.c_str(), name.c_str());
    }
}

TEST_F(Objects, BadOnesEndInAnError) {
    std::string multiplying = "#define A0=x x x x x x x x\n", deep;
    for (int i = 1; i < 30; i++) {
        const std::string last = " A" + std::to_string(i - 1);
        // Each name stands for four of the one before, so A29 would unfold to 8 * 4^29 words, far
        // more than memory holds. The reader has to stop early.
        multiplying += "#define A" + std::to_string(i) + "=" + last + last + last + last + "\n";
    }
    // Each push has its POP, so the depth of 200 is the one thing to object to.
    for (int i = 0; i < 200; i++) deep = "PUSHSCALE=1\n" + deep + "POP\n";
    for (const std::string& text : {multiplying, deep, std::string("POP\n"), std::string("PUSHSCALE=2\n"),
                                    std::string("QUAD=[0,0,0]\n")}) {
        EXPECT_FALSE(Read(text)) << text.substr(0, 30);
        EXPECT_GT(error.strlen(), 0);
    }
    GLContext gl;
    // Read may fail here; Show still draws whatever the object then holds, which must not crash.
    ForEachMutation(
        "COLOR=(1,2,3)\nCONE=[0,0,0]:[0,0,1]:1:0\nREVOLUTION=[0,0,0]|[0,0,1]|[1,0,0]:[2,0,1]\nPUSHTURN=[0,0,"
        "1]|30\n"
        "XTRUSION=[0,0,0]|[0,0,0]:[1,0,0]:[1,1,0]|[0,0,0]:1:[0,0,2]:0.5\nDISK=[0,0,0]:[0,0,1]:2\nPOP\n",
        150, [&](const std::string& text) { Read(text), Show(gl); });
}

TEST_F(Objects, TheSkyLiesAboveTheHorizon) {
    Look(utm, Ground(0, 0), 0.1f);
    view.modo = 1;
    view.IncreAngloVista3Dx(1.39f);
    view.Modifica_Escala(1, nullptr);
    Config->_3D.Tipo_Fondo_3D = int(SKY_Gradient);
    THorizonSkyStars3D sky;
    ASSERT_TRUE(picture.Crea(kViewWidth, kViewHeight) && view.BeginPaint(picture));
    // Paper colour marks what the sky leaves unpainted, which the last check relies on.
    view.Clear(kPaper);
    sky.Pinta(view);
    view.EndPaint();
    // Keeps the rows compared below well apart: row 0 is the top of the sky, and the row just
    // above the horizon has its lower colour.
    ASSERT_GT(view.horizon_row, 50);
    EXPECT_TRUE(Shows(picture.GetPixel(400, 0), sky.ColorHorizSuperior()));
    EXPECT_TRUE(Shows(picture.GetPixel(400, view.horizon_row - 2), sky.ColorHorizInferior()));
    EXPECT_TRUE(Shows(picture.GetPixel(400, view.horizon_row + 40), kPaper));
}

}  // namespace
