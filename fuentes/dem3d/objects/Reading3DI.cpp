// 3DI, the text form of 3D objects: one command a line.
#include <algorithm>

#include "dem3d/objects/TElementoQuads.h"
#include "dem3d/objects/TObjeto3D.h"
#include "dem3d/objects/TTexturas3Di.h"
#include "files/TFicheroZKV.h"
#include "geo/math/Rounding.h"

namespace {

// Builds an object's elements from text commands. Each line first passes TDefines3Di, which keeps
// it as a definition or replaces the defined words in it, and Reader3DI then executes the result.
// Colour, line width and active texture carry over from line to line, and an element takes those
// in force when it is read. A malformed or unknown command is noted with its line number and the
// reading goes on, while a thrown TXErrorObjeto3D or a texture that fails ends it.
constexpr int kLongestLine = 20000;

// Words that stand for texts, from their "#define NAME=TEXT" on.
class TDefines3Di {
public:
    // True: the line was a definition. Else its words are replaced.
    bool TrataLinea(DString& line) {
        constexpr std::string_view kKeyword = "#define ";
        // A line with no '=' or with two of them isn't a definition and goes on as a command.
        const bool defines = line.View().starts_with(kKeyword) && line.Cuenta_Caracter('=') == 1;
        if (!defines) return Expand(line), false;
        const int equals = line.strchr('=');
        // "#define SIDE=4" has its '=' at 12, so the name is what stands from 8 to 12, "SIDE", and
        // the value is "4".
        TDefine3Di define{line.SubString(int(kKeyword.size()), equals), line.SubString(equals + 1)};
        // Expanded on storing, with the definitions made so far: after A=2, B=A+1 is kept as
        // "2+1".
        Expand(define.value);
        // A definition without a name or value is dropped, yet the line still counts as one and
        // isn't executed.
        if (define.name.strlen() && define.value.strlen()) defines_.push_back(std::move(define));
        return true;
    }

private:
    struct TDefine3Di {
        DString name, value;
    };

    void Expand(DString& text) const {
        constexpr long long kLongestText = 100 * kLongestLine;
        // Definitions apply in file order, each to the result of those before. If a name is
        // defined twice, the first has replaced it before the second gets its turn.
        for (const TDefine3Di& define : defines_) {
            // Counts the uses on a copy, so that the size is checked before the text grows. With
            // the limit at 2,000,000 characters, 1000 uses of a value of 3000 are refused.
            const long long uses = DString(text).Sustituye(define.name, "", true);
            if (text.strlen() + uses * define.value.strlen() > kLongestText)
                throw TXErrorObjeto3D{"#define too long"};
            if (uses) text.Sustituye(define.name, define.value, true);
        }
    }

    std::vector<TDefine3Di> defines_;
};

// Gives all constructors one signature, so that the table below can hold them as plain function
// pointers.
template <class Element>
std::unique_ptr<TElementoObj3D> Make(TObjeto3D* owner) {
    return std::make_unique<Element>(owner);
}

// The words must be in capitals, since Execute raises the command before it looks here.
constexpr struct ElementCommand {
    std::string_view word;
    std::unique_ptr<TElementoObj3D> (*make)(TObjeto3D*);
} kElementCommands[] = {
    {"QUAD", Make<TElementoQuad3D>},
    {"TRIANGLE", Make<TElementoTriang3D>},
    {"CONE", Make<TElementoCono3D>},
    {"CYLINDER", Make<TElementoCylinder3D>},
    {"SPHERE", Make<TElementoEsfera3D>},
    {"ELIPSOID", Make<TElementoElipsoide3D>},
    {"DISK", Make<TElementoDisco>},
    {"CIRCLE", Make<TElementoCircle>},
    {"PRISM", Make<TElementoPrisma3D>},
    {"CUBE", Make<TElementoCubo3D>},
    {"LINE", Make<TElementoLinea>},
    {"XTRUSION", Make<TElementoXtrusion>},
    {"REVOLUTION", Make<TElementoRevolution>},
    {"PUSHSCALE", Make<TElementoPushScale>},
    {"PUSHTRANS", Make<TElementoPushTrans>},
    {"PUSHTURN", Make<TElementoPushTurn>},
    {"POP", Make<TElementoPop>},
};

class Reader3DI {
public:
    Reader3DI(TObjeto3D& object, DString& error) : object_(object), error_(error) {}

    // False: the reading is to stop.
    bool Execute(const DString& line, int number) {
        const TPalabrasStr parts(line, "=", -1, true);
        // POP is the one command without arguments. It is compared before the word is raised, so
        // it has to be in capitals. Returning true lets the following lines still be read and
        // their errors reported.
        if (line.strchr('=') < 0 && line != "POP") return Complain(number, "'=' needed in line ", line), true;
        DString word = parts[0];
        word.A_Mayusculas();
        const DString arguments = parts[1];
        if (word == "TEXTURET") {
            if (object_.Activa_Textura(arguments, error_)) return true;
            error_ << "\r\n";
            return false;
        }
        // Settings are tried first; a word that is none of them falls through to the elements.
        if (Set(word, arguments)) return true;
        const auto command = std::ranges::find(kElementCommands, word.View(), &ElementCommand::word);
        if (command == std::end(kElementCommands))
            Complain(number, "Undefined command:", word);
        else
            Add(command->make(&object_), arguments, number);
        return true;
    }

    void Complain(int number, const char* what, const char* detail = "") {
        error_ << number << ": " << what << detail << "\r\n";
        sound = false;
    }

    bool sound = true;

private:
    // Changes the object or the state for later elements. VERSION is accepted and has no effect;
    // every other unknown word returns false.
    bool Set(const DString& word, const DString& arguments) {
        if (word == "CENTER")
            object_.centre = TElementoObj3D::Lee_Punto(arguments);
        else if (word == "COLOR")
            TObjeto3D::Lee_Color(colour_, arguments);
        else if (word == "LINEWIDTH")
            width_ = TruncInt(arguments.atof());
        else if (word == "SCALE")
            object_.scale = arguments.atof();
        else if (word == "XORIENTATIONVIEW")
            object_.xFacesView = arguments.atoi();
        else if (word == "ZORIENTATIONVIEW")
            object_.zFacesView = arguments.atoi();
        else if (word == "RENDER")
            object_.solid = arguments.atoi();
        else
            return word == "VERSION";
        return true;
    }

    void Add(std::unique_ptr<TElementoObj3D> element, const DString& arguments, int number) {
        DString complaint;
        // The texture is set before Lee, so it is already there while the arguments are parsed;
        // colour, width and line are set only on an element that is kept.
        element->texture = object_.textures->TextActivada();
        element->Lee(arguments, complaint);
        if (complaint.strlen()) return void(error_ << complaint);
        element->colour = colour_;
        element->width = width_;
        element->line = number;
        object_.elements.push_back(std::move(element));
    }

    TObjeto3D& object_;
    DString& error_;
    TColorIG colour_ = TColoresIG::White;
    int width_ = 1;
};

}  // namespace

// Expects three channels in parentheses, as in "(255,128,0)". The colour is assigned last, so it
// keeps its value when this throws.
void TObjeto3D::Lee_Color(TColorIG& colour, const DString& text) {
    DString inner = text;
    inner.Saca_EspaciosTabs_AntesDespues();
    const bool enclosed = inner.Saca_Parententesis();
    const TPalabrasStr channels(inner, ",", 3, true);
    if (!enclosed || channels.Numero != 3) throw TXErrorObjeto3D{"Error reading color"};
    colour = TColorIG(DString(channels[0]).atoi(), DString(channels[1]).atoi(), DString(channels[2]).atoi());
}

bool TObjeto3D::Activa_Textura(const DString& arguments, DString& error) {
    enum { Name, Transparent, Value, Clamp };
    const TPalabrasStr parts(arguments, ",", -1, true);
    const auto number = [&](int part, int usual) {
        // Parts left out take the usual value: with only a name and a 1, the texture is
        // transparent, with value -1 and clamp 1.
        return part < parts.Numero ? DString(parts[part]).atoi() : usual;
    };
    DString name = parts[Name];
    name.Saca_Comillas();
    // Only ever switched on here: one transparent texture marks the whole object.
    transparent_ |= number(Transparent, 0) != 0;
    return textures->ActivaTexturaBMP(name, file, number(Transparent, 0), number(Value, -1), number(Clamp, 1),
                                      error, true);
}

bool TObjeto3D::Lee_3DI(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    error = "";
    TFicheroZKV input;
    if (!input.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    // Set before the commands run, because Activa_Textura passes it on with each texture name.
    file = name;
    return Lee_3DI(input, nullptr, error, monitor);
}

bool TObjeto3D::Lee_3DI(TFicheroZKV& input, TFicheroZKV* echo, DString& error, TMonitorProc*) {
    Clear();
    Reader3DI reader(*this, error);
    TDefines3Di defines;
    DString line;
    // The comma reads the line first and then tests it, so the reading ends at the first one that
    // comes back empty.
    for (int number; number = input.get_linea(line, kLongestLine), line.strlen();) {
        try {
            const bool definition = defines.TrataLinea(line);
            // The echo gets lines with their words already replaced, and the definitions as well.
            if (echo) echo->fprintf("%s\r\n", line.c_str());
            if (!definition && !reader.Execute(line, number)) return false;
        } catch (const TXErrorObjeto3D& failure) {
            reader.Complain(number, failure.message);
            return false;
        }
    }
    if (pushes > 0) error = "POPs needed!";
    // Pushes and pops must cancel out; a count other than zero fails even if each line was sound.
    return pushes == 0 && reader.sound;
}
