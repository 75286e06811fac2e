// Lines drawn by other programs: "c" clears, "l,COUNT,COLOUR,LON,LAT,LON,LAT..." adds one, and so does "p".
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

void AddLine(TCjtoPolilineasCoords& set, const VectorS<DString>& words) {
    constexpr int kFirstCoordinate = 3, kFewestWords = 7;
    if (words.Numero() < kFewestWords) return;
    const int count = words[1].atoi();
    // The division drops an odd coordinate: 8 words hold (8 - 3) / 2 = 2 places, so a count of 3
    // refuses the whole line. A count below what the words hold takes the first places and ignores
    // the rest.
    if (count > (words.Numero() - kFirstCoordinate) / 2) return;
    TPolilineaCoords& line = set.NewFeature();
    TAttrLines& style = line.Act_AttrLines();
    style.color = style.color_relleno = uint32_t(words[2].atoi());
    for (int i = 0, word = kFirstCoordinate; i < count; i++, word += 2)
        line.puntos.Anyade().Set_xy(vector2D(words[word].atof(), words[word + 1].atof()));
    line.Crea_Rects();
}

}  // namespace

void TCjtoPolilineasCoords::Exec_VarnoPort_Draw(const DString& commands) {
    VectorS<DString> lines;
    commands.Separa_En_Palabras("\r\n", lines);
    for (const DString& line : lines) {
        VectorS<DString> words;
        line.Separa_En_Palabras(",", words);
        if (!words.Numero()) continue;
        // Lines of text take effect in order, so a "c" drops what the ones before it drew, and
        // what follows it stays.
        if (words[0] == "c") lineas.Vacia();
        if (words[0] == "l" || words[0] == "p") AddLine(*this, words);
    }
}
