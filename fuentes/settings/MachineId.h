#pragma once

class DString;

// The name by which online services know this machine: "Q-", five characters, "-" and the rest. It stays the
// same and says nothing about the machine or its user.
void Obten_ID_Maquina(DString& id, bool = false, int = 0);
void Set_ID_Maquina(DString& id);  // another name, until the program ends; "": the machine's own
void Vacia_ID_Maquina();
