// The methods of a script's own texts, rectangles and arrays.
#include "files/codecs/MD5.h"
#include "files/folders/TFitxUtils.h"
#include "view/script/BuiltIns.h"

namespace {

// Doesn't check the type: a number has an empty text here, where Text would throw.
TStringNomFitx AnyText(Call call) { return call.Self<TVarVarno>().text.Copy(); }

ScriptText& Text(Call call) {
    TVarVarno& value = call.Self<TVarVarno>();
    Verifica(value.type == TVarVarno::Text, kNoStringObject);
    return value.text;
}

TStringNomFitx FileName(Call call) { return Text(call).Copy(); }

TRectIGd& Rectangle(Call call) {
    TVarVarno& value = call.Self<TVarVarno>();
    Verifica(value.type == TVarVarno::Rectangle, "Object should be TRectProj");
    return value.rect;
}

// The changes work on a DString but the variable keeps a ScriptText, so the text is copied out,
// changed and written back. Nothing is returned to the script.
void InPlace(Call call, void (*change)(DString&)) {
    DString text = Text(call).Copy();
    change(text);
    Text(call) = text.View();
}

void FileNameChangeExt(Call call) {
    TStringNomFitx name = AnyText(call);
    name.Cambia_Ext(call.GetAsString(0));
    call.Return(name);
}

// Goes from left to right and doesn't search what it has put in: "aaa" with "aa" replaced by "b"
// becomes "ba". An empty search text leaves all as it was; it would be found at 0 for ever. `rest`
// looks into the variable's own text, so that is replaced only at the end.
void Replace(Call call) {
    std::string_view rest = Text(call).View();
    const DString what = call.GetAsString(0), by = call.GetAsString(1);
    ScriptText replaced;
    for (size_t at; what.strlen() && (at = rest.find(what.View())) != rest.npos;
         rest.remove_prefix(at + what.strlen()))
        replaced.Append(rest.substr(0, at)), replaced.Append(by.View());
    replaced.Append(rest);
    Text(call) = replaced;
}

// Both positions count from 0 and the second is included: 1 and 3 of "abcdef" give "bcd".
// Positions outside the text are cut to it, and a start beyond the end gives an empty text.
void SubString(Call call) {
    const std::string_view text = Text(call).View();
    const long first = std::max(call.GetAsInteger(0), 0),
               end = std::min(call.GetAsInteger(1) + 1L, long(text.size()));
    call.result.SetAsString(first < end ? text.substr(size_t(first), size_t(end - first))
                                        : std::string_view());
}

void Find(Call call) {
    const std::string_view text = Text(call).View();
    const size_t at = text.find(call.GetAsString(0).View());
    // The position is in bytes from 0. An empty search text is found at 0.
    call.Return(at == text.npos ? -1 : double(at));
}

void Md5(Call call) {
    constexpr int kBytes = 16;
    const DString text = AnyText(call);
    char digest[kBytes + 1];
    MD5_String(text.c_str(), text.strlen(), digest);
    DString written;
    // Gives 32 digits. Without the cast, a byte such as 0xAB could be negative as a char and be
    // written as FFFFFFAB.
    for (int i = 0; i < kBytes; i++) written << DString().Dsprintf("%02X", uint8_t(digest[i]));
    call.Return(written);
}

void Cod5(Call call) {
    DString coded;
    String_to_Cod5Str(AnyText(call), coded);
    call.Return(coded);
}

// Widens the variable's own rectangle until it holds the other as well: a left of 2 and another of
// 1 give 1, while a right of 5 and another of 4 stay 5.
void Increase(Call call) {
    TRectIGd& own = Rectangle(call);
    const TRectIGd other = call.GetAsRectangle(0);
    own.left = std::min(own.left, other.left), own.bottom = std::min(own.bottom, other.bottom);
    own.right = std::max(own.right, other.right), own.top = std::max(own.top, other.top);
}

void SetValues(Call call) {
    for (int i = 0; i < call.Numero(); i++) {
        // Read before Add, so that an argument that throws leaves no empty item behind. The
        // numbers go after the items already there: 3 added to 1, 2 gives 1, 2, 3.
        const double number = call.GetAsDouble(i);
        call.Self<TVecVarno>().Add(TVarVarno::Number).number = number;
    }
}

constexpr BuiltIn kValue[] = {
    {"FileNameEx", 0, [](Call call) { call.Return(FileName(call).nom_fitx_ext()); }},
    {"FileNameNoEx", 0, [](Call call) { call.Return(FileName(call).nom_fitx_sinext()); }},
    {"FileNameChangeExt", 1, FileNameChangeExt},
    {"GetFileSize", 0, [](Call call) { call.Return(double(TFitxUtils::Tamanyo_Archivo_b(AnyText(call)))); }},
    {"strlen", 0, [](Call call) { call.Return(double(Text(call).View().size())); }},
    {"quitar_acentos", 0,
     [](Call call) { InPlace(call, [](DString& t) { t.SimplificaAcentosEnyesEtc(); }); }},
    {"A_Mayusculas", 0, [](Call call) { InPlace(call, [](DString& t) { t.A_Mayusculas(); }); }},
    {"A_Minusculas", 0, [](Call call) { InPlace(call, [](DString& t) { t.A_Minusculas(); }); }},
    {"Replace", 2, Replace},
    {"SubString", 2, SubString},
    {"strstr", 1, Find},
    {"atoi", 0, [](Call call) { call.Return(AnyText(call).atoi()); }},
    {"Md5", 0, Md5},
    {"Cod5", 0, Cod5},
    {"Width", 0, [](Call call) { call.Return(Rectangle(call).right - Rectangle(call).left); }},
    {"Height", 0, [](Call call) { call.Return(Rectangle(call).top - Rectangle(call).bottom); }},
    {"Increase", 1, Increase},
};

// The number of arguments is open, so SetValues asks the call for it.
constexpr BuiltIn kArray[] = {{"SetValues", BuiltIn::kAny, SetValues}};

}  // namespace

BuiltIns ValueMethods() { return kValue; }
BuiltIns ArrayMethods() { return kArray; }
