#pragma once

class TItemXML;

// Whether an entry of a definitions file (options, command sets) is meant for this program: its attributes
// `platform`, `prodvers` (edition) and `proto` say so. Without them it is.
bool VerificaPlataform(const TItemXML& item);
