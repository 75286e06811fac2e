#pragma once
#include <map>

#include "vcl/forms/Forms.h"

class TButton;
class THotKey;
class TLabel;

// Asks which key is to run a command. Keys are those of commands/Keys.h.
class TForm_Seleccionar_Tecla : public TForm {
public:
    TForm_Seleccionar_Tecla() { Create_wx(); }
    void DeclareControls() override;

    // False: cancelled, and `key` stays. None of `keysInUse`, each with its command, is taken. `deviceKeys`:
    // those of a handheld are offered.
    bool Ejecuta(const char* command, int& key, std::map<int, DString> keysInUse, bool deviceKeys);

    THotKey* HotKeyTecla = nullptr;

private:
    void BotOkClick(TvclObject*);
    void BotonPocketClick(TvclObject*);

    TLabel* LabelComanda = nullptr;
    TButton* BotonPocket = nullptr;
    std::map<int, DString> keysInUse_;
};
