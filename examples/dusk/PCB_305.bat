VELTWAY /work/road/examples/dusk -design PCB_305.dsn -do /work/road/examples/dusk/PCB_305.do -noclean  -did /work/road/examples/dusk/PCB_305.did
PAUSE
