/*
 * Keeps the steps that place a 3D object in its own frame, reads and writes them as text lines,
 * and multiplies them into one 4x4 matrix. Lee parses the lines into steps and then calls Calcula,
 * which fills matrix and columns; TObjeto3D::Pinta hands the columns to OpenGL. Code that edits
 * steps directly has to call Calcula before the next use.
 */
#include "dem3d/objects/TObjeto3Dmatrix.h"

#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"

namespace {

// Indexed by Kind, so the rows must keep the order of that enum.
constexpr struct {
    const char *word, *shown;
} kKinds[] = {{"", ""}, {"trans", "Desplazamiento"}, {"scale", "Escalado"}, {"turn", "Giro"}};

TStringNomFitx MatrixFileOf(const TStringNomFitx& objectFile) {
    TStringNomFitx name = DString(objectFile) << ".matrix";
    // The name goes in as a copy because the same variable takes the result.
    FindInAnyCase(TStringNomFitx(name), name);
    return name;
}

}  // namespace

void TTransformacionMat3D::Lee(const DString& line) {
    enum { Word, X, Y, Z, Value, Count };
    const TPalabrasStr fields(line, ",");
    *this = {};
    // Five fields are needed, even where one has no use: "trans,0,0,10,0" is a translation, while
    // "trans,0,0,10" stays Nothing.
    if (fields.Numero < Count) return;
    for (const Kind known : {Translation, Scale, Turn})
        if (!std::strcmp(fields[Word], kKinds[known].word)) kind = known;
    vector = {Datof(fields[X]), Datof(fields[Y]), Datof(fields[Z])};
    value = Datof(fields[Value]);
}

DString TTransformacionMat3D::Guarda() const {
    DString line;
    if (kind != Nothing)
        line.Dsprintf("%s,%.10g,%.10g,%.10g,%.10g", kKinds[kind].word, vector.x, vector.y, vector.z, value);
    return line;
}

void TTransformacionMat3D::GetMatrix(TMatriz4& matrix) const {
    matrix = {};
    if (kind == Translation) matrix = TMatriz4Desp(vector);
    if (kind == Scale) matrix = TMatriz4Escala(value);
    if (kind == Turn) matrix = TMatriz4Giro(vector, value);
}

const char* TTransformacionMat3D::nom() const { return kKinds[kind].shown; }

bool TObjeto3Dmatrix::Lee(const TStringNomFitx& objectFile) {
    file = MatrixFileOf(objectFile);
    TFicheroZKV input;
    if (!input.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text)) return false;
    DString line;
    input.get_linea(line);  // the title and the version
    input.get_linea(line);
    // The old steps go only once the file is open. The first empty line ends the list.
    steps.clear();
    while (input.get_linea(line), line.strlen()) steps.emplace_back().Lee(line);
    Calcula();
    return true;
}

bool TObjeto3Dmatrix::Guarda(const TStringNomFitx& objectFile) {
    file = MatrixFileOf(objectFile);
    DString text = "VarnoGPS 3D Icon matrix file\r\nversion=1\r\n";
    for (const TTransformacionMat3D& step : steps) text << step.Guarda() << "\r\n";
    // The text has its own line ends, so it is written as binary; text mode on Windows would add a
    // second carriage return. A failed close counts as a failed save.
    TFicheroZKV output;
    return output.Abre(file, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary) &&
           output.PonTokenBin(text.c_str(), text.strlen()) && output.CierraEx();
}

void TObjeto3Dmatrix::Calcula() {
    matrix = {};
    for (const TTransformacionMat3D& step : steps) {
        TMatriz4 next;
        step.GetMatrix(next);
        // Multiplying on the right makes the last step act first: a translation by (10,0,0)
        // followed by a scale of 2 takes x = 1 to 12, not to 22.
        matrix *= next;
    }
    matrix.llena16(columns);
}

void TObjeto3Dmatrix::Vacia() {
    steps.clear();
    Calcula();
}
