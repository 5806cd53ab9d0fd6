// Under the sanitizers no library is unloaded before the program ends. What it holds until then is no leak, and what
// it does leak is told with its name.
extern "C" int dlclose(void*) { return 0; }
