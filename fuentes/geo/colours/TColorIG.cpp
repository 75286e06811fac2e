/*
 * Changes, compares, mixes and converts colours, reads and writes them as text, and hands out the
 * preset colours in turn. Arithmetic on single channels goes through ChangeChannels, or through
 * ChangeFields565 for 16-bit pixels. The presets are static and shared, with one position for the
 * whole program, unless a PresetsFromFirst lives on the calling thread and lends its own.
 */
#include "geo/colours/TColorIG.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "base/DString.h"
#include "base/Vectors.h"
#include "geo/colours/PresetsFromFirst.h"
#include "geo/math/Rounding.h"

TColorIG TColoresIG::predeterminados[128];
int TColoresIG::num_colores_predeterminados = 0;
int TColoresIG::num_predeterminado_select = 0;

namespace {
// A top byte of 16 or more is read as a theme colour, so GetColorName and DescodificaColorSistema
// are for colours without a real alpha.
constexpr uint32_t kFirstThemeColour = 0x10000000;

// The top byte without its highest bit: 0x85000000 gives 5.
int Theme_Index(uint32_t color) { return color >> 24 & 0x7F; }

// Applies f to red, green and blue, and keeps them between 0 and 255.
template <class F>
void ChangeChannels(TColorIG& c, F f) {
    auto channel = [&](int value) { return std::clamp(f(value), 0, 255); };
    c = TColorIG(channel(c.Red()), channel(c.Green()), channel(c.Blue()), c.Alpha());
}
}  // namespace

void TColorIG::MultiplicaPor(float k) {
    ChangeChannels(*this, [k](int v) { return TruncInt(v * k); });
}

void TColorIG::SumaPor(int k) {
    // Added in 64 bits, so that even a huge k can't overflow before the result is limited.
    ChangeChannels(*this, [k](int v) { return SaturateInt(int64_t{v} + k); });
}

void TColorIG::SetRandom() {
    // The remainder ends at 254, so white never comes up.
    int red = std::rand() % 255, green = std::rand() % 255, blue = std::rand() % 255;
    *this = TColorIG(red, green, blue);
}

// Each share is cut to a whole number by itself: white gives 76 + 150 + 28 = 254.
int TColorIG::MediaGris() const { return int(Red() * 0.3) + int(Green() * 0.59) + int(Blue() * 0.11); }

bool TColorIG::EsGris(int tol) const {
    return std::abs(Red() - Green()) <= tol && std::abs(Red() - Blue()) <= tol &&
           std::abs(Green() - Blue()) <= tol;
}

TColorIG TColorIG::Negative2() const { return EsGris(50) ? TColoresIG::LtRed : Negative(); }

TColorIG TColorIG::OppositeBW() const { return MediaGris() < 128 ? TColoresIG::White : TColoresIG::Black; }

void TColorIG::Set_Premultiplied() {
    int alpha = Alpha();
    // At 255 the shift would still take something away, turning 255 into 254, so opaque colours
    // are left as they are.
    if (alpha != 255) ChangeChannels(*this, [alpha](int v) { return v * alpha >> 8; });
}

void TColorIG::Cancel_Premultiplied() {
    // With alpha 0 there is nothing to divide by, and the channels stay. What was cut off before
    // is lost: 200 at alpha 128 becomes 100 and comes back as 199.
    if (Alpha()) MultiplicaPor(255.0f / Alpha());
}

uint16_t TColorIG::Col16bits(int format) const {
    // Red takes the highest bits. Full green is 0x03E0 here and 0x07E0 in the other format.
    if (format == 555) return uint16_t(Red() >> 3 << 10 | Green() >> 3 << 5 | Blue() >> 3);
    return uint16_t(Red() >> 3 << 11 | Green() >> 2 << 5 | Blue() >> 3);
}

void TColorIG::EncodeToString(DString& text) const { text.Dsprintf("#%02x%02x%02x", Red(), Green(), Blue()); }

DString TColorIG::As0xStr() const {
    DString text;
    text.Dsprintf("0x%08X", color);
    return text;
}

void TColorIG::DecodeFromString(const char* text, int* alpha) {
    if (!text) {
        *this = TColoresIG::Gray;
        return;
    }
    DString digits(text);
    digits.Sustituye('#', ' ');
    digits.Saca_Espacios_AntesDespues();
    auto pair = [&](int pos) { return digits.SubString(pos, pos + 2).ahextoi(); };
    // Eight digits begin with alpha: "80FF0000" puts 128 in *alpha and gives red. With fewer,
    // *alpha isn't written. The colour itself gets alpha 0 either way.
    int start = digits.strlen() == 8 ? 2 : 0;
    if (start && alpha) *alpha = pair(0);
    *this = TColorIG(pair(start), pair(start + 2), pair(start + 4));
}

bool TColorIG::Lee_StrNom(const char* name) {
    static constexpr struct {
        const char* name;
        TColorIG color;
    } kNames[] = {
        {"cyan", TColoresIG::LtCyan},
        {"Light Gray", TColoresIG::LtGray},
        {"Black", TColoresIG::Black},
        {"Dark Gray", TColoresIG::Gray},
        {"Dark Red", TColoresIG::DarkRed},
        {"Red", TColoresIG::LtRed},
        {"Dark Green", TColoresIG::DarkGreen},
        {"Green", TColoresIG::LtGreen},
        {"Dark Yellow", TColoresIG::DarkYellow},
        {"Yellow", TColoresIG::Yellow},
        {"Dark Blue", TColoresIG::DarkBlue},
        {"Blue", TColoresIG::LtBlue},
        {"Dark Magenta", TColoresIG::DarkBlue},  // stored styles count on it
        {"Magenta", TColoresIG::Magenta},
        {"Dark Cyan", TColoresIG::DarkCyan},
        {"White", TColoresIG::White},
    };
    // Plain names mean the bright shades and "Dark" ones the dimmer: "Red" is 0x0000FF, "Dark Red"
    // 0x000077. An unknown name leaves the colour unchanged.
    for (const auto& known : kNames) {
        if (Dstrcmpi(name, known.name) != 0) continue;
        *this = known.color;
        return true;
    }
    return false;
}

void TColorIG::GetColorName(DString& text) const {
    if (color < kFirstThemeColour) return;
    // The same seven indices have a colour of their own in DescodificaColorSistema.
    switch (Theme_Index(color)) {
        case 4:
            text = "COLOR_MENU";
            break;
        case 5:
            text = "COLOR_WINDOW";
            break;
        case 7:
            text = "COLOR_MENUTEXT";
            break;
        case 8:
            text = "COLOR_WINDOWTEXT";
            break;
        case 13:
            text = "COLOR_HIGHLIGHT";
            break;
        case 14:
            text = "COLOR_HIGHLIGHTTEXT";
            break;
        case 15:
            text = "COLOR_BTNFACE";
            break;
    }
}

void TColorIG::DescodificaColorSistema() {
    if (color < kFirstThemeColour) return;
    int index = Theme_Index(color);
    // Indices above 50 stay undecoded, while those up to 50 without a case below turn red. The
    // colours are fixed and aren't asked from the desktop.
    if (index > 50) return;
    switch (index) {
        case 4:
            *this = 0xF0F0F0;
            break;
        case 5:
        case 14:
            *this = TColoresIG::White;
            break;
        case 7:
        case 8:
            *this = TColoresIG::Black;
            break;
        case 13:
            *this = 0xFF9933;
            break;
        case 15:
            *this = TColoresIG::clBtnFace;
            break;
        default:
            *this = TColoresIG::LtRed;
    }
}

bool Compara_Colores(const TColorIG& a, const TColorIG& b, uint8_t tol) {
    // Without tolerance alpha counts too; with any, only red, green and blue do.
    if (tol == 0) return a == b;
    return std::abs(a.Red() - b.Red()) <= tol && std::abs(a.Green() - b.Green()) <= tol &&
           std::abs(a.Blue() - b.Blue()) <= tol;
}

void Media_Colores(const TColorIG& a, const TColorIG& b, TColorIG& out, float f) {
    // f has to lie between 0 and 1. The constructor keeps just the low 8 bits, so a channel of 256
    // would wrap round to 0.
    auto mix = [f](int x, int y) { return TruncInt(x * f + y * (1 - f)); };
    out = TColorIG(mix(a.Red(), b.Red()), mix(a.Green(), b.Green()), mix(a.Blue(), b.Blue()));
}

namespace {
template <class F>
uint16_t ChangeFields565(uint16_t c, F f) {
    // The masks keep a result from spilling into the neighbouring field, but they wrap instead of
    // limiting.
    return uint16_t((f(c >> 11) & 31) << 11 | (f(c >> 5 & 63) & 63) << 5 | (f(c & 31) & 31));
}
}  // namespace

void TColorIG16::MultiplicaPor8(int alpha) {
    if (alpha != 255) color = ChangeFields565(color, [alpha](int v) { return v * alpha >> 8; });
}

void TColorIG16::DividePor8(int alpha) {
    // Undoes MultiplicaPor8 up to rounding: 31 at alpha 128 became 15 and returns as 30. A field
    // too large for its alpha would wrap.
    if (alpha > 0) color = ChangeFields565(color, [alpha](int v) { return v * 256 / alpha; });
}

void TColoresIG::Lee_Predeterminados(const char* text) {
    VectorS<DString> words;
    DString(text).Separa_En_Palabras(",", words);
    num_colores_predeterminados = min_i(words.Numero(), 16);
    for (int i = 0; i < num_colores_predeterminados; i++) predeterminados[i] = uint32_t(words[i].ahextoi());
}

void TColoresIG::Guarda_Prederminados(DString& text) {
    text = "";
    for (int i = 0; i < num_colores_predeterminados; i++) {
        DString word;
        // Padded to six digits, so red is written as 0000FF.
        word.Dsprintf("%06X", predeterminados[i].color);
        text.AddCommaSical();
        text << word;
    }
}

// The position in the innermost living PresetsFromFirst of this thread; null means the shared one.
static thread_local int* ownPreset = nullptr;

// Each object remembers the one around it and puts it back when it ends, so nested ones have to
// end in reverse order, on the thread that made them.
PresetsFromFirst::PresetsFromFirst() : outer_(std::exchange(ownPreset, &next_)) {}
PresetsFromFirst::~PresetsFromFirst() { ownPreset = outer_; }

TColorIG TColoresIG::Siguiente_Color_Predeterminado() {
    if (num_colores_predeterminados <= 0) {
        TColorIG random;
        random.SetRandom();
        return random;
    }
    int& position = ownPreset ? *ownPreset : num_predeterminado_select;
    // The list may have become shorter since the position was last moved.
    if (position >= num_colores_predeterminados) position = 0;
    TColorIG next = predeterminados[position];
    position = (position + 1) % num_colores_predeterminados;
    return next;
}

TColorIG TColoresIG::Siguiente_Color_Predeterminado_NoW() {
    TColorIG next = Siguiente_Color_Predeterminado();
    // Passing over a white one uses up two presets.
    return next == White ? Siguiente_Color_Predeterminado() : next;
}
